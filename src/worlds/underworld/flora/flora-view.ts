import {
  DynamicDrawUsage,
  type Frustum,
  InstancedMesh,
  Matrix4,
  type Object3D,
  PlaneGeometry,
  Sphere,
  Vector3,
} from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import { sendFirst } from '../../../models/kit/send-first';
import type { MakeCanvas } from '../view/signs';
import type { FloraPatch } from './flora-patch';
import { type FloraEntry, FUNGUS_KINDS } from './fungus';
import { buildFungusArt } from './fungus-art';

/** Within which fungi are drawn, by quality; m. */
const RANGES = [95, 150, 205] as const;
/** Over the last metres of the range a patch sinks away rather than vanish at once. */
const FADING = 18;

const matrix = new Matrix4();
const bounds = new Sphere();
const size = new Vector3();

/** Its normals fan out and up, so that it takes the light like a round thing, also from a lamp in its own plane. */
function cardGeometry(): PlaneGeometry {
  const card = new PlaneGeometry().translate(0, 0.5, 0);
  const normals = card.getAttribute('normal');
  for (let corner = 0; corner < normals.count; corner++) normals.setXYZ(corner, corner % 2 ? 0.45 : -0.45, 0.6, 0.66);
  return card;
}

/** Draws the fungi in range and in view as upright cards that face the camera: one batch for each kind, dry and wet. */
export class FloraView {
  readonly batches: readonly InstancedMesh[];
  draws = 0;

  constructor(
    scene: Object3D,
    private readonly patches: readonly FloraPatch[],
    makeCanvas: MakeCanvas,
  ) {
    const card = cardGeometry();
    const entries = patches.flatMap((patch) => patch.entries);
    const materials = FUNGUS_KINDS.map((kind) => buildFungusArt(makeCanvas, kind)).flatMap(({ dry, wet }) => [
      dry,
      wet,
    ]);
    this.batches = materials.map((material, index) => {
      const mesh = new InstancedMesh(card, material, entries.filter((entry) => batchOf(entry) === index).length);
      mesh.name = 'cave-fungi';
      mesh.instanceMatrix.setUsage(DynamicDrawUsage);
      mesh.frustumCulled = false;
      mesh.receiveShadow = true;
      return mesh;
    });
    scene.add(...this.batches);
  }

  update(eye: Readonly<Point3>, quality: QualityLevel, view?: Frustum): void {
    for (const batch of this.batches) batch.count = 0;
    for (const patch of this.patches) {
      const range = RANGES[quality] + patch.radius + FADING;
      if (!patch.alive || !areCloserThan(patch.pos, eye, range)) continue;
      const growth = Math.min(1, (range - patch.pos.distanceTo(eye)) / FADING);
      for (const entry of patch.entries) {
        bounds.set(entry.pos, entry.height + entry.width / 2);
        if (entry.alive && (!view || view.intersectsSphere(bounds))) this.addCard(entry, eye, growth);
      }
    }
    this.draws = 0;
    for (const batch of this.batches) {
      batch.visible = batch.count > 0;
      if (!batch.visible) continue;
      this.draws++;
      sendFirst(batch.instanceMatrix, batch.count);
    }
  }

  private addCard(entry: FloraEntry, eye: Readonly<Point3>, growth: number): void {
    const { pos, width, height } = entry;
    const batch = this.batches[batchOf(entry)]!;
    matrix.makeRotationY(Math.atan2(eye.x - pos.x, eye.z - pos.z));
    // As deep as it is wide, which keeps the normals' fan.
    matrix.scale(size.set(width, height, width).multiplyScalar(growth));
    batch.setMatrixAt(batch.count++, matrix.setPosition(pos));
  }
}

function batchOf({ kind, wet }: FloraEntry): number {
  return 2 * FUNGUS_KINDS.indexOf(kind) + Number(wet);
}
