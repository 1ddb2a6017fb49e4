import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { Point3 } from '../../../math/vectors';
import type { Outlet, VolcanoPlan } from './volcano-plan';

/** `y` is the lava's surface. */
export interface LavaPoint extends Point3 {
  /** To either side, m. */
  width: number;
  /** From the path's start, m. */
  distance: number;
}

export interface LavaPath {
  /** Of its outlet. */
  index: number;
  points: LavaPoint[];
}

/** Over the ground, m. */
export const FLOW_DEPTH = 0.2;
/** From the site, m. */
const START = 14;
const STEP = 2.5; // m
/** To either side with each step, rad. */
const SWERVE = 0.025;
/** A swerve of one radian counts like so many metres of height. */
const SWERVE_COST = 5;
/** Lava doesn't climb: a flow ends before a step that rises more, m. */
const MOST_RISE = 0.15;

/** `height` is the ground after the sculpting. */
export function traceLavaFlows(plan: VolcanoPlan, height: HeightAt): LavaPath[] {
  return plan.outlets.map((outlet, index) => ({ index, points: traceOutlet(plan, outlet, height) }));
}

function traceOutlet(plan: VolcanoPlan, outlet: Outlet, height: HeightAt): LavaPoint[] {
  const points: LavaPoint[] = [];
  let offset = 0;
  for (let away = START; away <= outlet.length; away += STEP) {
    const middle = plan.channelAngle(outlet, away);
    const best = [offset, offset - SWERVE, offset + SWERVE, 0]
      .filter((turn) => Math.abs(turn) * away <= outlet.width + 2)
      .map((turn) => {
        const x = plan.site.x + away * Math.sin(middle + turn);
        const z = plan.site.z + away * Math.cos(middle + turn);
        const y = height(x, z) + FLOW_DEPTH;
        return { x, y, z, turn, score: y + SWERVE_COST * Math.abs(turn - offset) };
      })
      .reduce((lowest, next) => (next.score < lowest.score ? next : lowest));
    const last = points.at(-1);
    if (last && best.y > last.y + MOST_RISE) break;
    offset = best.turn;
    points.push({
      x: best.x,
      y: last ? best.y : Math.max(best.y, plan.lavaLevel),
      z: best.z,
      width: outlet.width * (1 - (0.35 * away) / outlet.length),
      distance: away - START,
    });
  }
  return points;
}

export function describePath({ points }: LavaPath) {
  const maxRise = Math.max(0, ...points.slice(1).map(({ y }, before) => y - points[before]!.y));
  return { points: points.length, start: points[0], end: points.at(-1), maxRise };
}
