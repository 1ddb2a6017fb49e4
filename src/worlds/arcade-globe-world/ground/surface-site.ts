import type { Vector3 } from 'three';
import type { ChartFrame, OriginalWorldChart } from '../../../engine/library';

/** A named place of the flat map. */
export interface SiteRecord {
  readonly id: string;
  readonly name?: string;
  readonly hint?: string;
  readonly x: number;
  readonly y?: number;
  readonly z: number;
  /** m */
  readonly r?: number;
  readonly radius?: number;
  readonly yaw?: number;
  readonly climate?: string;
  readonly trees?: number;
}

/** A named place of the globe. Offsets are metres along its right and its forward; `lift` is metres up. */
export interface SurfaceSite extends SiteRecord {
  /** Unit direction of its middle. */
  readonly normal: Vector3;
  readonly radius: number;
  readonly right: Vector3;
  readonly forward: Vector3;
  direction(x?: number, z?: number): Vector3;
  point(x?: number, z?: number, lift?: number): Vector3;
  /** At sea level. */
  waterPoint(x?: number, z?: number, lift?: number): Vector3;
  /** Its up is radial. */
  frame(x?: number, z?: number, lift?: number): ChartFrame;
  /** How far the ground there stands over the middle's, along the site's normal. */
  localGround(x: number, z: number): number;
  height(x: number, z: number): number;
}

/** Of a place that names none, m. */
const USUAL_RADIUS = 30;

export function createSite(
  record: SiteRecord,
  chart: OriginalWorldChart,
  heightAt: (x: number, z: number) => number,
): SurfaceSite {
  const { yaw = 0 } = record;
  const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
  const placeOf = (a = 0, b = 0) => [record.x + a * cos + b * sin, record.z - a * sin + b * cos] as const;
  const point = (a?: number, b?: number, lift = 0): Vector3 => {
    const place = placeOf(a, b);
    return chart.point(...place, heightAt(...place) + lift);
  };
  const { up, right, forward } = chart.frame(record.x, record.z, 0, yaw);
  const middle = point();
  const localGround = (a: number, b: number): number => point(a, b).sub(middle).dot(up);
  return {
    ...record,
    normal: up,
    radius: record.r ?? record.radius ?? USUAL_RADIUS,
    right,
    forward,
    direction: (a, b) => chart.direction(...placeOf(a, b)),
    point,
    waterPoint: (a, b, lift = 0) => chart.point(...placeOf(a, b), lift),
    frame(a, b, lift = 0) {
      const place = placeOf(a, b);
      return chart.frame(...place, heightAt(...place) + lift, yaw);
    },
    localGround,
    height: localGround,
  };
}
