import { type Body, Shape, Vec3 } from 'cannon-es';

declare module 'cannon-es' {
  interface Body {
    /** Bounds of the body's shapes, kept by `packedShapes`. */
    shapePack?: ShapePack;
  }
}

const lower = new Vec3();
const upper = new Vec3();

/**
 * The bounds of all shapes of one body in its own frame, packed together. A house has 160 shapes: with these a ray or
 * a falling brick skips nearly all of them for the price of a few comparisons.
 */
export class ShapePack {
  /** Lower and upper corner of each shape. */
  bounds = new Float64Array(0);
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

  private isCurrent({ shapes, shapeOffsets, shapeOrientations }: Body): boolean {
    if (shapes.length !== this.shapes.length) return false;
    for (let index = 0; index < shapes.length; index++) {
      const offset = shapeOffsets[index] as Vec3;
      const pose = 4 * index;
      if (
        shapes[index] !== this.shapes[index] ||
        offset.x !== this.poses[pose] ||
        offset.y !== this.poses[pose + 1] ||
        offset.z !== this.poses[pose + 2] ||
        shapeOrientations[index]?.w !== this.poses[pose + 3]
      ) {
        return false;
      }
    }
    return true;
  }

  private measure({ shapes, shapeOffsets, shapeOrientations }: Body): void {
    this.shapes = [...shapes];
    this.bounds = new Float64Array(6 * shapes.length);
    this.exact = new Uint8Array(shapes.length);
    this.poses = new Float64Array(4 * shapes.length);
    this.whole.fill(Number.POSITIVE_INFINITY, 0, 3).fill(Number.NEGATIVE_INFINITY, 3);
    shapes.forEach((shape, index) => {
      const offset = shapeOffsets[index];
      const orientation = shapeOrientations[index];
      if (!offset || !orientation) return;
      shape.calculateWorldAABB(offset, orientation, lower, upper);
      this.bounds.set([lower.x, lower.y, lower.z, upper.x, upper.y, upper.z], 6 * index);
      for (let side = 0; side < 3; side++) {
        this.whole[side] = Math.min(this.whole[side] as number, this.bounds[6 * index + side] as number);
        this.whole[side + 3] = Math.max(this.whole[side + 3] as number, this.bounds[6 * index + side + 3] as number);
      }
      this.exact[index] = shape.type === Shape.types.BOX && Math.abs(orientation.w) === 1 ? 1 : 0;
      this.poses.set([offset.x, offset.y, offset.z, orientation.w], 4 * index);
    });
  }
}

export function packedShapes(body: Body): ShapePack {
  body.shapePack ??= new ShapePack();
  return body.shapePack.refresh(body);
}

/** Whether a segment (start, and 1 / step along each axis) touches the bounds at `at`. */
export function meetsBounds(
  bounds: Float64Array,
  at: number,
  x: number,
  y: number,
  z: number,
  perX: number,
  perY: number,
  perZ: number,
): boolean {
  const x0 = ((bounds[at] as number) - x) * perX;
  const x1 = ((bounds[at + 3] as number) - x) * perX;
  const y0 = ((bounds[at + 1] as number) - y) * perY;
  const y1 = ((bounds[at + 4] as number) - y) * perY;
  const z0 = ((bounds[at + 2] as number) - z) * perZ;
  const z1 = ((bounds[at + 5] as number) - z) * perZ;
  const enter = Math.max(Math.min(x0, x1), Math.min(y0, y1), Math.min(z0, z1), 0);
  const leave = Math.min(Math.max(x0, x1), Math.max(y0, y1), Math.max(z0, z1), 1);
  return enter <= leave;
}

/** 1 / step; a step of 0 counts as one too small to matter, so that no 0 × ∞ appears. */
export function perUnit(step: number): number {
  return Math.abs(step) < 1e-200 ? 1e200 : 1 / step;
}
