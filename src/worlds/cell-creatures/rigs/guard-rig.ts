/*
 * Builds a translucent spindle with organelles, a nucleus and 64 cilia, and moves it by the pose
 * weights. `shape` shifts `puppet` for the hover and the dash, stretches `body` inside it, and has
 * `sweepCilia` write a new matrix for each cilium. The cilia belong to `body`, so its stretch
 * applies on top of those matrices. Two scratch objects of the module serve all guards, which
 * works because each use fills them afresh and the matrix is copied out at once.
 */
import {
  type BufferGeometry,
  Color,
  ConeGeometry,
  Group,
  InstancedMesh,
  type Mesh,
  Object3D,
  TorusGeometry,
  Vector3,
} from 'three';
import { instancedTwin } from '../../../engine/library';
import { UP } from '../../../math/axes';
import type { Triple } from '../../../math/vectors';
import { listOf } from '../meshes';
import type { AttackWeights } from './attack-pose';
import { CellCreatureRig } from './creature-rig';
import {
  addBlob,
  addBlobCloud,
  addRigMesh,
  addRing,
  BODY_RENDER_ORDER,
  letRoundsPass,
  RIG_GEOMETRIES,
  rigMaterial,
  weakPointMaterial,
} from './rig-meshes';
import { lowestPointY } from './support-gap';

const HOVER_HEIGHT = 1.53;
/**
 * Scales the shell and also gives `sweepCilia` its ellipse, so the two stay in step. It must
 * exceed the distance of the farthest cilia row, 1.32, or the root taken there is of a negative
 * number.
 */
const HALF_LENGTH = 1.91;
const SHELL_OPACITY = 0.24;
const CILIA_ROWS = 4;
const CILIA_IN_ROW = 16;
const CILIA = {
  atRest: new Color(0x8ce1d8),
  ready: new Color(0xf0bd75),
  glowAtRest: new Color(0x2c7b88),
  glowReady: new Color(0xc46b32),
};
const ORGANELLE_PLACES: readonly Triple[] = [
  [-0.55, 0.12, -0.92],
  [0.55, -0.12, 0.24],
  [0.39, 0.24, -1.01],
];

const cilium = new Object3D();
const direction = new Vector3();

/** A sphere whose front half tapers. */
function spindleGeometry(): BufferGeometry {
  // A clone, because the sphere is shared and the loop below bends the vertices in place.
  const geometry = RIG_GEOMETRIES.sphere.clone();
  const places = geometry.getAttribute('position');
  for (let vertex = 0; vertex < places.count; vertex++) {
    // Leaves the rear half alone, where z is negative. At z = 0.5 the width shrinks to 0.815, at z
    // = 1 to 0.63.
    const taper = 1 - 0.37 * Math.max(0, places.getZ(vertex));
    places.setXY(vertex, places.getX(vertex) * taper, places.getY(vertex) * taper);
  }
  // The old normals are those of the untapered sphere and would shade the front wrongly.
  geometry.computeVertexNormals();
  return geometry;
}

/** A hovering spindle with rings of cilia, which dashes forward. */
export class GuardRig extends CellCreatureRig {
  readonly weakPoint: Mesh;
  readonly nose: Mesh;
  readonly supportMeshes: readonly Mesh[];
  private readonly body = new Group();
  /**
   * One per rig, since `shape` recolours it. The small blobs and the front ring wear it as well
   * and change along with it.
   */
  private readonly ciliaMaterial = rigMaterial(0x8ce1d8);
  private readonly nucleusMaterial = weakPointMaterial(0xb871b8, 1.2, { emissive: 0x73215e });
  private readonly cilia: InstancedMesh;

  constructor() {
    super('guard');
    const { body, ciliaMaterial } = this;
    const { sphere } = RIG_GEOMETRIES;
    const clear = rigMaterial(0x61c8d6, {
      transparent: true,
      opacity: SHELL_OPACITY,
      depthWrite: false,
      roughness: 0.19,
      metalness: 0.05,
    });
    const organelle = rigMaterial(0xdfb965);
    const dark = rigMaterial(0x124d5e);

    this.puppet.add(body);
    const shell = addRigMesh(spindleGeometry(), clear, body, undefined, [1.01, 0.74, HALF_LENGTH]);
    shell.renderOrder = BODY_RENDER_ORDER;
    letRoundsPass(shell);
    this.weakPoint = addRigMesh(sphere, this.nucleusMaterial, body, [0, 0.03, -0.27], [0.48, 0.45, 0.68]);
    this.weakPoint.name = 'nucleus';
    addBlob(body, dark, [0.16, 0.12, 0.08], 0.16);
    const girdle = new TorusGeometry(0.13, 0.025, 6, 32);
    for (const [x, y, z] of ORGANELLE_PLACES) {
      addRigMesh(sphere, organelle, body, [x, y, z], [0.14, 0.19, 0.36]).rotation.y = x;
      addRigMesh(girdle, dark, body, [x, y, z + 0.12]).scale.y = 1.35;
    }
    // Ten blobs wound around the long axis from z = -1.2 to 0.87, with radii that repeat as 0.06,
    // 0.078 and 0.096.
    addBlobCloud(
      body,
      ciliaMaterial,
      listOf(10, (k) => [
        [0.56 * Math.sin(2.4 * k), 0.35 * Math.cos(2.4 * k), -1.2 + 0.23 * k],
        0.06 + 0.018 * (k % 3),
      ]),
    );
    this.nose = addRing(body, ciliaMaterial, [0, 0, 1.74], 0.32, 0.08);
    this.nose.name = 'forward-aperture';
    this.nose.scale.y = 0.7;
    addRing(body, dark, [0, 0, 1.78], 0.2, 0.065).scale.y = 0.7;
    for (const x of [-0.32, 0.32]) addBlob(body, organelle, [x, 0.27, 1.44], [0.11, 0.1, 0.2]);
    // The cone is 1 long, so the scale that `sweepCilia` puts on its y axis is the length itself.
    this.cilia = new InstancedMesh(
      new ConeGeometry(0.045, 1, 5),
      instancedTwin(ciliaMaterial),
      CILIA_ROWS * CILIA_IN_ROW,
    );
    this.cilia.castShadow = true;
    body.add(this.cilia);
    this.supportMeshes = [shell, this.cilia];
    // Only now do all the meshes that `shape` and `sweepCilia` write to exist.
    this.animate(0);
  }

  metrics() {
    return {
      grounded: false,
      hoverCenterY: this.puppet.getWorldPosition(new Vector3()).y,
      clearance: Math.min(...this.supportMeshes.map(lowestPointY)),
      attackDirection: [0, 0, 1],
      membraneOpacity: SHELL_OPACITY,
      organellesVisible: true,
    };
  }

  protected shape(prepare: number, attack: number, hit: number, raw: Readonly<AttackWeights>): void {
    const { puppet, ciliaMaterial } = this;
    // The dash moves the puppet while the root stays with its owner. Full `attack` puts it 1.75
    // ahead, and a full `hit` as well throws it back to 1.10. `state` reports the puppet's
    // position, so the dash shows there.
    puppet.position.set(0, HOVER_HEIGHT + 0.08 * prepare + 0.13 * hit, 1.75 * attack - 0.65 * hit);
    puppet.rotation.x = -0.045 * prepare + 0.12 * hit;
    this.body.scale.set(1 + 0.08 * prepare, 0.99 + 0.07 * prepare, 1 - 0.12 * prepare + 0.12 * attack - 0.13 * hit);
    // The cilia lean back a little in rest, at -0.28, and further to -0.90 when prepared. A full
    // attack then whips them forward to -0.15.
    this.sweepCilia(-0.28 - 0.62 * prepare + 0.75 * attack - 0.5 * hit, 0.55 + 0.17 * prepare);
    ciliaMaterial.color.lerpColors(CILIA.atRest, CILIA.ready, 0.9 * prepare);
    ciliaMaterial.emissive.lerpColors(CILIA.glowAtRest, CILIA.glowReady, prepare);
    ciliaMaterial.emissiveIntensity = 0.2 + 0.6 * prepare * (1 - hit);
    // The raw `recover` makes a pulse that is zero at 0 and at 1 and peaks halfway, so the glow
    // flares up during the recovery and still ends at its rest value of 0.27.
    this.nucleusMaterial.emissiveIntensity = 0.27 + 0.8 * hit + 0.5 * Math.sin(Math.PI * raw.recover);
  }

  /** A positive `sweep` lays them forward. */
  private sweepCilia(sweep: number, length: number): void {
    const { cilia } = this;
    cilium.scale.set(1, length, 1);
    for (let index = 0; index < cilia.count; index++) {
      // The remainder gives the place in the ring, the quotient in the next line the row: index 20
      // is the fifth cilium of the second row, at a quarter turn and z = -0.66.
      const angle = (2 * Math.PI * (index % CILIA_IN_ROW)) / CILIA_IN_ROW;
      const z = -1.32 + 0.66 * Math.floor(index / CILIA_IN_ROW);
      // How wide the ellipse is at this row: 1 in the middle, about 0.72 at z = -1.32.
      const girth = Math.sqrt(1 - (z / HALF_LENGTH) ** 2);
      direction.set(0.55 * Math.cos(angle), 0.45 * Math.sin(angle), sweep).normalize();
      // A cone's origin is its middle, so it is pushed out along its own direction. At rest half
      // its length is 0.275, and the foot stands almost exactly on the ellipse.
      cilium.position.set(girth * Math.cos(angle), 0.74 * girth * Math.sin(angle), z).addScaledVector(direction, 0.28);
      // Turns the cone's own axis to `direction`; the method expects unit vectors, hence the
      // `normalize` above.
      cilium.quaternion.setFromUnitVectors(UP, direction);
      cilium.updateMatrix();
      cilia.setMatrixAt(index, cilium.matrix);
    }
    // Without this flag the new matrices stay on the CPU and the drawn cilia don't move.
    cilia.instanceMatrix.needsUpdate = true;
    // three.js keeps the bounds of an instanced mesh once computed. Clearing them makes it measure
    // the new sweep when it next needs them for culling or a raycast.
    cilia.boundingBox = cilia.boundingSphere = null;
  }
}
