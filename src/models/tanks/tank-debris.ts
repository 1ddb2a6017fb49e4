/*
 * Prepares a tank's pieces for lying about as wreckage and leaves the results in each mesh's
 * `userData`. `shareTankMass` weighs the fragments by volume, measuring a geometry once and
 * reusing the figure for later tanks. `prepareTankDebris` scales fixed boxes to the tank's class
 * and has `compound` attach them to three named nodes.
 */
import { type BufferGeometry, type Mesh, type Object3D, Quaternion, Vector3 } from 'three';
import type { TankClassId } from '../../catalogues/ids';
import { TankClassTable } from '../../catalogues/tank-classes';
import { getOrMake } from '../../math/maps';
import type { Triple } from '../../math/vectors';

/**
 * Scratch vectors, overwritten at every use: copy a result out, as `toArray` does, before the next
 * call. `lateral` is only read.
 */
const a = new Vector3();
const b = new Vector3();
const c = new Vector3();
const lateral = new Vector3(1, 0, 0);

/** All tanks of a class share their geometries, and they appear in the middle of a fight. */
const volumeOf = new WeakMap<BufferGeometry, number>();

/** Splits the tank's mass (kg) over its fragments by the room they take. */
export function shareTankMass(fragments: readonly Mesh[], mass: number): void {
  // The floor gives flat pieces a little mass and keeps the total above zero. Volumes of 3 and 1
  // split 8000 kg into 6000 and 2000.
  const volumes = fragments.map(({ geometry, scale }) =>
    Math.max(0.001, getOrMake(volumeOf, geometry, () => enclosedVolume(geometry)) * scale.x * scale.y * scale.z),
  );
  const total = volumes.reduce((sum, volume) => sum + volume, 0);
  fragments.forEach((mesh, index) => {
    mesh.userData.debrisMass = (mass * volumes[index]!) / total;
  });
}

function enclosedVolume(geometry: BufferGeometry): number {
  const positions = geometry.getAttribute('position');
  const { index } = geometry;
  const corner = (out: Vector3, at: number): Vector3 => out.fromBufferAttribute(positions, index ? index.getX(at) : at);
  let volume = 0;
  for (let at = 0; at < (index ?? positions).count; at += 3) {
    // Adds up signed tetrahedra between the origin and each triangle; on a closed surface the
    // parts outside cancel. The sign depends on the winding, hence the `Math.abs` at the end.
    volume += corner(a, at).dot(corner(b, at + 1).cross(corner(c, at + 2))) / 6;
  }
  return Math.abs(volume);
}

/** The boxes that hull, turret and gun collide with once they lie about, in metres from the node that carries them. */
export function prepareTankDebris(root: Object3D, model: TankClassId): void {
  const tank = TankClassTable[model];
  // The box sizes below hold as written for a width of 1.12, where `w` is 1 and the hull box 4.78
  // m wide.
  const w = tank.width / 1.12;
  const l = tank.length / 1.08;
  const t = tank.turret / 1.2;
  const g = model === 'bunker' ? 0.48 : 0.32;
  const hull = compound(root, 'TankRoot_Hull', [
    { size: [4.78 * w, 1.12, 7.1 * l], at: [0, 1.7, 0] },
    { size: [4.85 * w, 0.64, 6 * l], at: [0, 2.29, -0.15 * l] },
    { size: [4.7 * w, 0.5, 1.8 * l], at: [0, 2.02, 2.9 * l], tilt: -Math.PI / 10 },
  ]);
  const turret = compound(root, 'Turret_TurretMesh', [
    { size: [3.87 * t, 1.18, 4.31 * t], at: [0, 0.68, 0] },
    { size: [1.77 * t, 0.88, 1.08 * t], at: [0, 0.68, 2.22 * t] },
  ]);
  compound(root, 'Recoil_GunMesh', [
    { size: [g, g, 5], at: [0, 0, 2.5] },
    { size: [0.76, 0.56, 0.73], at: [0, 0, 5.02] },
  ]);
  hull.userData.fragmentRole = 'structural';
  turret.userData.fragmentRole = 'structural';
}

function compound(
  root: Object3D,
  name: string,
  boxes: readonly { size: Triple; at: Triple; tilt?: number }[],
): Object3D {
  const mesh = root.getObjectByName(name);
  if (!mesh) throw new Error(`Tank model ${root.name}: no node "${name}"`);
  // Moves each box from the carrying node's frame to the mesh's: `at` y 1.7 on a mesh at y 0.5 is
  // stored as 1.2.
  mesh.userData.compoundDebris = boxes.map(({ size, at, tilt = 0 }) => ({
    size,
    position: a.fromArray(at).sub(mesh.position).toArray(),
    quaternion: new Quaternion().setFromAxisAngle(lateral, tilt).toArray(),
  }));
  return mesh;
}
