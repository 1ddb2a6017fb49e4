import { Box3, type Vector3 } from 'three';
import type { Quadruple, Triple } from '../../../../src/math/vectors.ts';
import { vector } from './armature.ts';
import type { Paint } from './paint.ts';

/** A centre and a radius. */
export type Ball = Readonly<Quadruple>;
/** Bone name and its pull, in any scale. */
export type Weights = (readonly [string, number])[];

interface LumpOptions {
  /** Width of the fillet towards what is there: wide makes mass, narrow leaves a crease. */
  blend?: number;
  paint?: Paint;
  /** Factors on the radius along the model's axes. */
  squash?: Triple;
}

/** A tapered capsule. Without a bone it is cut out of those before it. */
class Lump {
  readonly bounds = new Box3();
  private readonly axis: Triple;
  private readonly perLengthSquared: number;
  private readonly thinnest: number;

  constructor(
    readonly bone: string | null,
    private readonly from: Ball,
    private readonly to: Ball,
    readonly blend: number,
    readonly paint: Paint,
    private readonly squash: Triple,
  ) {
    this.axis = [(to[0] - from[0]) / squash[0], (to[1] - from[1]) / squash[1], (to[2] - from[2]) / squash[2]];
    this.perLengthSquared = 1 / (vector(this.axis).lengthSq() || 1);
    this.thinnest = Math.min(...squash);
    for (const end of [from, to]) {
      const size = vector(squash).multiplyScalar(2 * (end[3] + (1.5 * blend) / this.thinnest));
      this.bounds.union(new Box3().setFromCenterAndSize(vector(end), size));
    }
  }

  distance(x: number, y: number, z: number): number {
    const { from, to, axis, squash } = this;
    let dx = (x - from[0]) / squash[0];
    let dy = (y - from[1]) / squash[1];
    let dz = (z - from[2]) / squash[2];
    const share = Math.max(0, Math.min(1, (dx * axis[0] + dy * axis[1] + dz * axis[2]) * this.perLengthSquared));
    dx -= axis[0] * share;
    dy -= axis[1] * share;
    dz -= axis[2] * share;
    return (Math.sqrt(dx * dx + dy * dy + dz * dz) - from[3] - (to[3] - from[3]) * share) * this.thinnest;
  }

  /** The field's value with this lump joined to it, or cut from it. */
  join(field: number, x: number, y: number, z: number): number {
    const own = this.distance(x, y, z);
    return this.bone ? smoothMinimum(field, own, this.blend) : -smoothMinimum(-field, own, this.blend);
  }
}

function smoothMinimum(a: number, b: number, blend: number): number {
  const near = Math.max(blend - Math.abs(a - b), 0) / blend;
  return Math.min(a, b) - (near * near * blend) / 4;
}

/** The field's value far from everything. */
export const OUTSIDE = 99;

/** A signed distance field of lumps, joined in their order. */
export class Flesh {
  readonly lumps: Lump[] = [];

  constructor(private readonly usual: { blend: number; paint: Paint }) {}

  /** One ball, or a chain of capsules through several. */
  add(bone: string | null, balls: readonly Ball[], options: LumpOptions = {}): this {
    const { blend, paint, squash = [1, 1, 1] } = { ...this.usual, ...options };
    for (let index = 0; index < Math.max(1, balls.length - 1); index++) {
      this.lumps.push(new Lump(bone, balls[index]!, balls[index + 1] ?? balls[index]!, blend, paint, squash));
    }
    return this;
  }

  cut(balls: readonly Ball[], options?: LumpOptions): this {
    return this.add(null, balls, options);
  }

  distance({ x, y, z }: Vector3): number {
    let field = OUTSIDE;
    for (const lump of this.lumps) field = lump.join(field, x, y, z);
    return field;
  }

  weightsAt({ x, y, z }: Vector3, softness: number): Weights {
    return this.lumps.flatMap((lump): Weights => {
      return lump.bone ? [[lump.bone, Math.exp(-Math.max(0, lump.distance(x, y, z)) / softness)]] : [];
    });
  }

  /** Each lump paints the surface that it makes, a cut its hollow. */
  paintAt({ x, y, z }: Vector3, softness: number): Paint {
    const sum: Quadruple = [0, 0, 0, 0];
    let total = 0;
    for (const lump of this.lumps) {
      const pull = Math.exp(-Math.abs(lump.distance(x, y, z)) / softness);
      total += pull;
      for (let channel = 0; channel < 4; channel++) sum[channel]! += pull * lump.paint[channel]!;
    }
    return [sum[0] / total, sum[1] / total, sum[2] / total, sum[3] / total];
  }
}
