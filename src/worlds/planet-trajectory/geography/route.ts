import type { Vector3 } from 'three';
import { angleDifference, clamp, smoothBetween } from '../../../math/scalars';
import type { LakeDistrict } from './districts';
import { CELL_PLANET_DEFAULTS } from './settings';

const { routeHalfWidth, routeBlend, arrivalClearance } = CELL_PLANET_DEFAULTS;

/** The route leaves the arrival point straight, and may bend in full from here on, m. */
const STRAIGHT_START = arrivalClearance + 14;
const WIDEST_SWING = 0.76;
/** So many widths from its middle a bend is below a double's precision. */
const BEND_END = 2.5;

/** A swing round one lake. */
interface Bend {
  phase: number;
  /** m */
  width: number;
  /** The x of the route's direction in its middle. */
  lateral: number;
}

/** The way once round the planet: the great circle about the x axis, swung to −x round the given lakes. */
export class MeridianRoute {
  private readonly bends: Bend[];

  constructor(
    private readonly radius: number,
    avoided: readonly LakeDistrict[],
  ) {
    this.bends = avoided.map(({ phase, normal, water }) => {
      const berth = water.radius * Math.max(...water.aspect) * 1.23 + routeBlend + routeHalfWidth + 4;
      return { phase, width: 1.35 * berth, lateral: Math.min(0, normal.x - berth / radius) };
    });
  }

  /** The x of the route's unit direction at a phase; never positive. */
  lateral(phase: number): number {
    const { bends, radius } = this;
    let sum = 0;
    for (let index = 0; index < bends.length; index++) {
      const bend = bends[index]!;
      const widths = (angleDifference(phase, bend.phase) * radius) / bend.width;
      if (Math.abs(widths) < BEND_END) sum += bend.lateral * Math.exp(-widths * widths * widths * widths);
    }
    const begun = smoothBetween(0, STRAIGHT_START, Math.abs(angleDifference(phase, 0)) * radius);
    return clamp(sum * begun, -WIDEST_SWING, WIDEST_SWING);
  }

  direction(phase: number, out: Vector3): Vector3 {
    const x = this.lateral(phase);
    const ring = Math.sqrt(1 - x * x);
    return out.set(x, ring * Math.cos(phase), ring * Math.sin(phase));
  }

  /** Metres sideways from the route, for a unit direction with that x at that phase. */
  distance(x: number, phase: number): number {
    return Math.abs(Math.asin(clamp(x, -1, 1)) - Math.asin(this.lateral(phase))) * this.radius;
  }
}
