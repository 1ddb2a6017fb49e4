import { type Body, Shape, Vec3 } from 'cannon-es';

declare module 'cannon-es' {
  interface Body {
    /** Bounds of the body's shapes, kept by `packedShapes`. */
    shapePack?: ShapePack;
  }
}

/** Shapes that follow each other were built side by side: so many share one more pair of bounds. */
export const GROUP = 8;

const lower = new Vec3();
const upper = new Vec3();

/**
 * Mid phase for compound bodies. The bounds of all shapes of one body in its own frame, packed together. A house has
 * 160 shapes: with these a ray or a falling brick skips nearly all of them for the price of a few comparisons.
 */
export class ShapePack {
  /** Lower and upper corner of each shape. */
  bounds = new Float64Array(0);
  /** Round every `GROUP` shapes. */
  groups = new Float64Array(0);
  /** Round all of them. */
  whole = new Float64Array(6);
  /** 1 where the shape is a box that fills its bounds. */
  exact = new Uint8Array(0);
  private shapes: Shape[] = [];
  /** Offsets and turns as they were when the bounds were taken. */
  private poses = new Float64Array(0);

  /** Takes the bounds anew when a shape came, went or moved. */
  refresh(body: Body): this {
    if (!this.isCurrent(body)) this.measure(body);
    return this;
  }

  /** Asked before every ray: one comparison with something that may be absent would put all numbers on the heap. */
  private isCurrent({ shapes, shapeOffsets, shapeOrientations }: Body): boolean {
    const { poses, shapes: known } = this;
    if (shapes.length !== known.length) return false;
    for (let index = 0; index < shapes.length; index++) {
      if (shapes[index] !== known[index]) return false;
      const { x, y, z } = shapeOffsets[index]!;
      const { w } = shapeOrientations[index]!;
      const at = 4 * index;
      if (x !== poses[at] || y !== poses[at + 1] || z !== poses[at + 2] || w !== poses[at + 3]) return false;
    }
    return true;
  }

  private measure({ shapes, shapeOffsets, shapeOrientations }: Body): void {
    this.shapes = [...shapes];
    this.bounds = new Float64Array(6 * shapes.length);
    this.exact = new Uint8Array(shapes.length);
    this.poses = new Float64Array(4 * shapes.length);
    this.groups = new Float64Array(6 * Math.ceil(shapes.length / GROUP));
    for (let at = 0; at < this.groups.length; at += 6) empty(this.groups, at);
    empty(this.whole, 0);
    shapes.forEach((shape, index) => {
      const offset = shapeOffsets[index];
      const orientation = shapeOrientations[index];
      if (!offset || !orientation) return;
      shape.calculateWorldAABB(offset, orientation, lower, upper);
      writeCorner(this.bounds, 6 * index, lower);
      writeCorner(this.bounds, 6 * index + 3, upper);
      widen(this.groups, 6 * Math.floor(index / GROUP), this.bounds, 6 * index);
      widen(this.whole, 0, this.bounds, 6 * index);
      this.exact[index] = shape.type === Shape.types.BOX && Math.abs(orientation.w) === 1 ? 1 : 0;
      writeCorner(this.poses, 4 * index, offset);
      this.poses[4 * index + 3] = orientation.w;
    });
  }
}

function writeCorner(list: Float64Array, at: number, { x, y, z }: Vec3): void {
  list[at] = x;
  list[at + 1] = y;
  list[at + 2] = z;
}

function empty(bounds: Float64Array, at: number): void {
  bounds.fill(Number.POSITIVE_INFINITY, at, at + 3).fill(Number.NEGATIVE_INFINITY, at + 3, at + 6);
}

/** Takes the bounds at `from` of the second list into those at `at` of the first. */
function widen(bounds: Float64Array, at: number, added: Float64Array, from: number): void {
  for (let side = 0; side < 3; side++) {
    bounds[at + side] = Math.min(bounds[at + side]!, added[from + side]!);
    bounds[at + side + 3] = Math.max(bounds[at + side + 3]!, added[from + side + 3]!);
  }
}

export function packedShapes(body: Body): ShapePack {
  body.shapePack ??= new ShapePack();
  return body.shapePack.refresh(body);
}
