import { AABB, Heightfield, type Quaternion, Transform, type Vec3 } from 'cannon-es';

/** A body that has sunk this far under the lowest node is still found and lifted, m. */
const ROOT_DEPTH = 10;

const local = new AABB();
const bounds = new AABB();
const frame = new Transform();

/** A height field with true bounds. Those of cannon-es are infinite: every body would pair with every patch. */
export class PatchShape extends Heightfield {
  override calculateWorldAABB(position: Vec3, quaternion: Quaternion, min: Vec3, max: Vec3): void {
    const side = (this.data.length - 1) * this.elementSize;
    local.lowerBound.set(0, 0, this.minValue! - ROOT_DEPTH);
    local.upperBound.set(side, side, this.maxValue!);
    frame.position.copy(position);
    frame.quaternion.copy(quaternion);
    local.toWorldFrame(frame, bounds);
    min.copy(bounds.lowerBound);
    max.copy(bounds.upperBound);
  }
}
