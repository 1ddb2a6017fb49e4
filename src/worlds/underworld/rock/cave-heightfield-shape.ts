import { Heightfield, type Quaternion, Vec3 } from 'cannon-es';

/** Enough to catch a fall from the top of the spiral, and less than a tank needs to pass under a deck; m. */
const SHEET_THICKNESS = 2;

const corner = new Vec3();

/** A thin height field in any orientation. The library's own has infinite bounds and would be paired with everything. */
export class CaveHeightfieldShape extends Heightfield {
  override thickness = SHEET_THICKNESS;

  /** To be called after the heights have changed. */
  measure(): void {
    this.updateMinValue();
    this.updateMaxValue();
    this.updateBoundingSphereRadius();
  }

  override calculateWorldAABB(position: Vec3, quaternion: Quaternion, min: Vec3, max: Vec3): void {
    const width = (this.data.length - 1) * this.elementSize;
    const height = (this.data[0]!.length - 1) * this.elementSize;
    const back = Math.min(-1, 2 * (this.minValue ?? 0) - 1);
    min.set(Infinity, Infinity, Infinity);
    max.set(-Infinity, -Infinity, -Infinity);
    for (let bits = 0; bits < 8; bits++) {
      corner.set(bits & 1 ? width : 0, bits & 2 ? height : 0, bits & 4 ? (this.maxValue ?? 0) : back);
      quaternion.vmult(corner, corner).vadd(position, corner);
      min.set(Math.min(min.x, corner.x), Math.min(min.y, corner.y), Math.min(min.z, corner.z));
      max.set(Math.max(max.x, corner.x), Math.max(max.y, corner.y), Math.max(max.z, corner.z));
    }
  }
}
