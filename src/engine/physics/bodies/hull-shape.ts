import { ConvexPolyhedron, type Quaternion, Vec3 } from 'cannon-es';

const corner = new Vec3();

/** cannon-es's own hull leaves a dozen numbers on the heap for each corner whenever its bounds are taken. */
export class HullShape extends ConvexPolyhedron {
  override calculateWorldAABB(position: Vec3, turn: Quaternion, min: Vec3, max: Vec3): void {
    const { vertices } = this;
    min.set(Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY);
    min.negate(max);
    for (let index = 0; index < vertices.length; index++) {
      turn.vmult(vertices[index]!, corner);
      position.vadd(corner, corner);
      min.set(Math.min(min.x, corner.x), Math.min(min.y, corner.y), Math.min(min.z, corner.z));
      max.set(Math.max(max.x, corner.x), Math.max(max.y, corner.y), Math.max(max.z, corner.z));
    }
  }
}
