import { Box, ConvexPolyhedron, type Quaternion, Vec3 } from 'cannon-es';

/** In cannon-es's own order, so that vertices and faces mean the same everywhere. */
export const BOX_FACES: readonly (readonly number[])[] = [
  [3, 2, 1, 0],
  [4, 5, 6, 7],
  [5, 4, 0, 1],
  [2, 3, 7, 6],
  [0, 4, 7, 3],
  [1, 2, 6, 5],
];

export function boxCorners({ x, y, z }: Vec3): Vec3[] {
  return [
    new Vec3(-x, -y, -z),
    new Vec3(x, -y, -z),
    new Vec3(x, y, -z),
    new Vec3(-x, y, -z),
    new Vec3(-x, -y, z),
    new Vec3(x, -y, z),
    new Vec3(x, y, z),
    new Vec3(-x, y, z),
  ];
}

/**
 * A box that makes its hull only when somebody asks for it. cannon-es's own box keeps eight vertices and six faces
 * beside its size, about 4 kB, and a village has ten thousand boxes that only ever need their size.
 */
export class BlockShape extends Box {
  declare hull?: ConvexPolyhedron;

  override updateConvexPolyhedronRepresentation(): void {
    this.hull = undefined;
  }

  override calculateWorldAABB(position: Vec3, { x, y, z, w }: Quaternion, min: Vec3, max: Vec3): void {
    const { x: hx, y: hy, z: hz } = this.halfExtents;
    const reachX =
      hx * Math.abs(1 - 2 * (y * y + z * z)) + hy * Math.abs(2 * (x * y - w * z)) + hz * Math.abs(2 * (x * z + w * y));
    const reachY =
      hx * Math.abs(2 * (x * y + w * z)) + hy * Math.abs(1 - 2 * (x * x + z * z)) + hz * Math.abs(2 * (y * z - w * x));
    const reachZ =
      hx * Math.abs(2 * (x * z - w * y)) + hy * Math.abs(2 * (y * z + w * x)) + hz * Math.abs(1 - 2 * (x * x + y * y));
    min.set(position.x - reachX, position.y - reachY, position.z - reachZ);
    max.set(position.x + reachX, position.y + reachY, position.z + reachZ);
  }
}

Object.defineProperty(BlockShape.prototype, 'convexPolyhedronRepresentation', {
  get(this: BlockShape): ConvexPolyhedron {
    this.hull ??= new ConvexPolyhedron({
      vertices: boxCorners(this.halfExtents),
      faces: BOX_FACES.map((face) => [...face]),
      axes: [new Vec3(0, 0, 1), new Vec3(0, 1, 0), new Vec3(1, 0, 0)],
    });
    return this.hull;
  },
  // The base constructor clears the property.
  set() {},
});
