import { Vector3 } from 'three';
import { UP } from '../../math/axes';
import { GRAVITY } from '../../math/ballistics';
import { groundNormal } from '../../math/ground-normal';
import type { Point3 } from '../../math/vectors';
import type { GroundFrame, LocalWater } from '../contracts/ground-frame';

interface FlatGroundParts {
  /** The point's own height comes third, for a ground with floors over one another. */
  height(x: number, z: number, y: number): number;
  /** The height of the water's surface, m; it is dry where that lies under the ground. Absent: dry everywhere. */
  waterLevel?(x: number, z: number): number;
  /** Absent: from the heights a metre away. */
  normal?(x: number, z: number, out: Vector3): Vector3;
}

/** The flat map's water lies at height 0. */
export const seaLevel = (): number => 0;

/** The ground frame of a height field: up is +y everywhere. */
export class FlatGround implements GroundFrame {
  private readonly reading = { signedDistance: 0.5, depth: 0.5, normal: UP, velocity: new Vector3() };

  constructor(private readonly parts: FlatGroundParts) {}

  up(_point: Point3, out: Vector3): Vector3 {
    return out.copy(UP);
  }

  gravity(_point: Point3, out: Vector3): Vector3 {
    return out.set(0, -GRAVITY, 0);
  }

  altitude({ x, y, z }: Point3): number {
    return y - this.parts.height(x, z, y);
  }

  groundPoint({ x, y, z }: Point3, height: number, out: Vector3): Vector3 {
    return out.set(x, this.parts.height(x, z, y) + height, z);
  }

  normal(point: Point3, out: Vector3): Vector3 {
    const { parts } = this;
    return parts.normal ? parts.normal(point.x, point.z, out) : groundNormal(parts.height, point, 1, out);
  }

  water({ x, y, z }: Point3): LocalWater | undefined {
    const { parts, reading } = this;
    if (!parts.waterLevel) return undefined;
    const level = parts.waterLevel(x, z);
    reading.depth = level - parts.height(x, z, y);
    reading.signedDistance = y - level;
    return reading.depth > 0 ? reading : undefined;
  }

  distance(a: Point3, b: Point3): number {
    return Math.sqrt((a.x - b.x) ** 2 + (a.z - b.z) ** 2);
  }

  advance(point: Vector3, heading: Vector3, metres: number): void {
    point.addScaledVector(heading, metres);
  }
}
