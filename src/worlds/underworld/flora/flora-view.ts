import {
  DynamicDrawUsage,
  InstancedMesh,
  type Material,
  Matrix4,
  type Object3D,
  PlaneGeometry,
  Sphere,
  Vector3,
} from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { angleDifference } from '../../../math/scalars';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import type { MakeCanvas } from '../view/signs';
import { type FloraEntry, FUNGUS_KINDS } from './fungus';
import { buildFungusArt } from './fungus-art';

interface FloraBatch {
  readonly mesh: InstancedMesh;
  readonly entries: readonly FloraEntry[];
  readonly center: Vector3;
  readonly radius: number;
  living: number;
  /** The camera's bearing when the cards were last turned; none while they have to be written anew. */
  yaw: number | undefined;
}

/** Within which fungi are drawn, by quality; m. */
const RANGES = [95, 150, 205] as const;
const CELL = { level: 96, height: 24 } as const; // m
/** The cards turn when the camera's bearing has moved by more, rad. */
const TURN_STEP = 0.015;

const matrix = new Matrix4();
const size = new Vector3();

/** Its normals fan out and up, so that it takes the light like a round thing, also from a lamp in its own plane. */
function cardGeometry(): PlaneGeometry {
  const card = new PlaneGeometry().translate(0, 0.5, 0);
  const normals = card.getAttribute('normal');
  for (let corner = 0; corner < normals.count; corner++) normals.setXYZ(corner, corner % 2 ? 0.45 : -0.45, 0.6, 0.66);
  return card;
}

/** Draws the fungi as upright cards that turn to the camera, in batches of one kind and place. */
export class FloraView {
  readonly groups: FloraBatch[] = [];
  draws = 0;
  private readonly groupOf = new Map<FloraEntry, FloraBatch>();

  constructor(scene: Object3D, entries: readonly FloraEntry[], makeCanvas: MakeCanvas) {
    const card = cardGeometry();
    for (const kind of FUNGUS_KINDS) {
      const art = buildFungusArt(makeCanvas, kind);
      const cells = new Map<string, FloraEntry[]>();
      for (const entry of entries) {
        if (entry.kind !== kind) continue;
        const { x, y, z } = entry.pos;
        const key = [entry.wet, ...[x / CELL.level, z / CELL.level, y / CELL.height].map(Math.floor)].join(':');
        cells.set(key, [...(cells.get(key) ?? []), entry]);
      }
      for (const members of cells.values()) scene.add(this.batch(card, members[0]!.wet ? art.wet : art.dry, members));
    }
  }

  /** The entry has died. */
  remove(entry: FloraEntry): void {
    const group = this.groupOf.get(entry);
    if (!group) return;
    group.living--;
    group.yaw = undefined;
  }

  update(eye: Readonly<Point3>, quality: QualityLevel): void {
    this.draws = 0;
    for (const group of this.groups) {
      const { mesh, center } = group;
      mesh.visible = group.living > 0 && areCloserThan(center, eye, RANGES[quality] + group.radius);
      if (!mesh.visible) continue;
      this.draws++;
      const yaw = Math.atan2(eye.x - center.x, eye.z - center.z);
      // Driving straight at a batch keeps its bearing, but not those of the cards that the camera passes.
      const isAmong = areCloserThan(center, eye, 2 * group.radius);
      if (!isAmong && group.yaw !== undefined && Math.abs(angleDifference(yaw, group.yaw)) <= TURN_STEP) continue;
      group.yaw = yaw;
      turnCards(group, eye);
    }
  }

  private batch(card: PlaneGeometry, material: Material, entries: readonly FloraEntry[]): InstancedMesh {
    const center = entries.reduce((sum, { pos }) => sum.add(pos), new Vector3()).divideScalar(entries.length);
    const radius = Math.max(...entries.map(({ pos, height }) => pos.distanceTo(center) + height));
    const mesh = new InstancedMesh(card, material, entries.length);
    mesh.name = 'cave-fungi';
    mesh.instanceMatrix.setUsage(DynamicDrawUsage);
    mesh.boundingSphere = new Sphere(center, radius);
    mesh.receiveShadow = true;
    mesh.matrixAutoUpdate = false;
    mesh.visible = false;
    const group: FloraBatch = { mesh, entries, center, radius, living: entries.length, yaw: undefined };
    this.groups.push(group);
    for (const entry of entries) this.groupOf.set(entry, group);
    return mesh;
  }
}

function turnCards({ mesh, entries }: FloraBatch, eye: Readonly<Point3>): void {
  for (let slot = 0; slot < entries.length; slot++) {
    const { pos, width, height, alive } = entries[slot]!;
    matrix.makeRotationY(Math.atan2(eye.x - pos.x, eye.z - pos.z));
    // As deep as it is wide, which keeps the normals' fan.
    matrix.scale(size.set(width, height, width).multiplyScalar(alive ? 1 : 0));
    mesh.setMatrixAt(slot, matrix.setPosition(pos));
  }
  mesh.instanceMatrix.needsUpdate = true;
}
