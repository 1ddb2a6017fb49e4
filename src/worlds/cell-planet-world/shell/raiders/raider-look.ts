import {
  Color,
  IcosahedronGeometry,
  InstancedMesh,
  type Material,
  Object3D,
  Sprite,
  SpriteMaterial,
  type Vector3,
} from 'three';
import { copyMaterial } from '../../../../engine/library';
import { lerp } from '../../../../math/scalars';
import type { Triple } from '../../../../math/vectors';
import type { TankRig } from '../../../../models/tanks/tank-rig';
import { TissueMaterial } from '../../../cell-creatures';
import { createPathLine, setPathLine } from '../../../planet-trajectory';
import { paintMark } from '../view/mark-texture';

/** Place and size of each, in the tank's frame. */
const BIO_ARMOUR_GROWTHS = [
  [-2.28, 2.1, -2, 0.7, 0.45, 0.8],
  [2.28, 2.1, -1.5, 0.6, 0.5, 0.75],
  [-2.2, 1.8, 0.7, 0.5, 0.45, 0.65],
  [2.2, 2.15, 1.4, 0.6, 0.4, 0.65],
  [-1.2, 3, -1.4, 0.6, 0.45, 0.7],
  [0.9, 3.2, -1.5, 0.55, 0.6, 0.65],
  [-1.8, 2.7, 2.1, 0.5, 0.35, 0.5],
  [1.8, 2.6, 2.1, 0.45, 0.35, 0.5],
] as const;
const GROWTH = new IcosahedronGeometry(1, 1);
/** Of the warning line, as a share of the picture. */
const GUIDE_WIDTH = 0.012;
/** A line that points at the eye is only a dot: a ring closes in on the muzzle too. Its width at lock and shot, m. */
const RING = { first: 13, last: 4 };
const RING_MATERIAL = new SpriteMaterial({ color: 0xff6a3c, map: paintMark(0.72), depthWrite: false });
/** Turns the army's olive into the colour of a bruise: the player wears that olive too. */
const INFECTED_PAINT = new Color(2.3, 0.8, 1.45);
/** The running gear keeps the common paint. */
const PAINTED_PARTS = /Hull|TurretMesh/;

export const RESTING_GLOW = 0.07;

/** What tells a raider from any tank: its paint, the growths that glow with its mood, and its line of fire. */
export class RaiderLook {
  readonly bioMaterial = new TissueMaterial({
    color: 0x995e62,
    roughness: 0.4,
    emissive: 0xb74b26,
    emissiveIntensity: RESTING_GLOW,
  });
  readonly growth = new InstancedMesh(GROWTH, this.bioMaterial, BIO_ARMOUR_GROWTHS.length);
  readonly guide = createPathLine(0xf4a574, 2, { opacity: 0, width: GUIDE_WIDTH });
  private paint?: Material;
  private readonly ring = new Sprite(RING_MATERIAL);
  private readonly ends: [Triple, Triple] = [
    [0, 0, 0],
    [0, 0, 0],
  ];

  constructor(id: string, tank: TankRig, scene: Object3D) {
    const { growth, guide } = this;
    const lump = new Object3D();
    for (const [index, [x, y, z, width, height, depth]] of BIO_ARMOUR_GROWTHS.entries()) {
      lump.position.set(x, y, z);
      lump.scale.set(width, height, depth);
      lump.rotation.set(0.3 * index, 0.7 * index, 0);
      lump.updateMatrix();
      growth.setMatrixAt(index, lump.matrix);
    }
    growth.name = `${id}-bio-armor`;
    growth.castShadow = growth.receiveShadow = true;
    guide.name = `${id}-locked-shot`;
    guide.visible = false;
    for (const mesh of tank.fragmentMeshes()) {
      if (!PAINTED_PARTS.test(mesh.name) || Array.isArray(mesh.material)) continue;
      this.paint ??= copyMaterial({ source: mesh.material, tint: INFECTED_PAINT });
      mesh.material = this.paint;
    }
    tank.g.add(growth);
    scene.add(guide.add(this.ring));
  }

  /** `progress` runs from 0 at the lock to 1 at the shot. */
  warn(muzzle: Vector3, target: Vector3, progress: number): void {
    const { guide, ends } = this;
    muzzle.toArray(ends[0]);
    target.toArray(ends[1]);
    setPathLine(guide, ends);
    guide.material.opacity = 0.35 + 0.35 * progress;
    guide.visible = true;
    this.ring.position.copy(muzzle);
    this.ring.scale.setScalar(lerp(RING.first, RING.last, progress));
  }

  dispose(): void {
    this.guide.removeFromParent();
    this.paint?.dispose();
    for (const owned of [this.guide.geometry, this.guide.material, this.bioMaterial, this.growth]) owned.dispose();
  }
}
