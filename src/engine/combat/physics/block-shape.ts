import { Box, ConvexPolyhedron, Vec3 } from 'cannon-es';

/**
 * A box that makes its hull only when somebody asks for it. The engine's own box keeps eight vertices and six faces
 * beside its size, about 4 kB, and a village has ten thousand boxes that only ever need their size.
 */
export class BlockShape extends Box {
  declare hull?: ConvexPolyhedron;

  override updateConvexPolyhedronRepresentation(): void {
    this.hull = undefined;
  }
}

Object.defineProperty(BlockShape.prototype, 'convexPolyhedronRepresentation', {
  get(this: BlockShape): ConvexPolyhedron {
    this.hull ??= boxHull(this.halfExtents);
    return this.hull;
  },
  // The base constructor clears the property.
  set() {},
});

/** Vertices in the engine's own order, so that face indices mean the same. */
function boxHull({ x, y, z }: Vec3): ConvexPolyhedron {
  const vertices = [
    new Vec3(-x, -y, -z),
    new Vec3(x, -y, -z),
    new Vec3(x, y, -z),
    new Vec3(-x, y, -z),
    new Vec3(-x, -y, z),
    new Vec3(x, -y, z),
    new Vec3(x, y, z),
    new Vec3(-x, y, z),
  ];
  const faces = [
    [3, 2, 1, 0],
    [4, 5, 6, 7],
    [5, 4, 0, 1],
    [2, 3, 7, 6],
    [0, 4, 7, 3],
    [1, 2, 6, 5],
  ];
  const axes = [new Vec3(0, 0, 1), new Vec3(0, 1, 0), new Vec3(1, 0, 0)];
  return new ConvexPolyhedron({ vertices, faces, axes });
}
