import type { PointXZ } from '../../../src/math/vectors';

const DIRECTIONS = 24;

/**
 * The best heading under fire for a tank that points to `yaw`. Enemies aim at where it is, not where it will be: the best
 * way leads across their lines, over good ground. `threats` lie relative to the tank; `judgeGround` tells how bad the way
 * to a heading is.
 */
export function headingAcrossFire(
  threats: readonly PointXZ[],
  yaw: number,
  judgeGround: (heading: number) => number,
): number {
  let best = { cost: Infinity, heading: yaw };
  for (let step = 0; step < DIRECTIONS; step++) {
    const heading = yaw + (2 * Math.PI * step) / DIRECTIONS;
    let cost = 1.2 * Math.min(step, DIRECTIONS - step) * ((2 * Math.PI) / DIRECTIONS);
    for (const { x, z } of threats) {
      const towards = Math.cos(Math.atan2(x, z) - heading);
      cost += (2 * towards ** 2 + (towards * 40) / Math.hypot(x, z)) / threats.length;
    }
    cost += judgeGround(heading);
    if (cost < best.cost) best = { cost, heading };
  }
  return best.heading;
}
