import { smoothBetween } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { WATER_LEVEL } from './districts';

/** Lengths in m. */
export interface RiverSample {
  /** From the river's middle. */
  distance: number;
  /** From its middle to a bank. */
  width: number;
  depth: number;
  liquid: boolean;
  wet: number;
  surfaceHeight: number;
  /** The x of the unit direction of its middle. */
  axis: number;
  /** The angle about the x axis, rad. */
  phi: number;
}

export const RIVER_DEPTH = 1.1; // m
/** The bank is wet and sandy this far from the water, m. */
export const RIVER_BANK = 2.8;

/** The river rings the x axis at this x, and winds in a long and a short wave. */
const RING = 0.3;
const LONG_WAVE = 0.105;
const SHORT_WAVE = 0.045;
const WIDTH = 2.65;
const WIDTH_WAVE = 0.5;

export function emptyRiverSample(): RiverSample {
  return { distance: 0, width: 0, depth: 0, liquid: false, wet: 0, surfaceHeight: WATER_LEVEL, axis: 0, phi: 0 };
}

/** The river that runs once round a lightweight planet. It is asked with unit directions. */
export class River {
  constructor(
    private readonly radius: number,
    private readonly phase: number,
  ) {}

  /** False where the water is certainly farther than `margin` metres; it costs no sine. */
  mayBeWithin(x: number, margin: number): boolean {
    return (Math.abs(x - RING) - LONG_WAVE - SHORT_WAVE) * this.radius < WIDTH + WIDTH_WAVE + margin;
  }

  sample({ x, y, z }: Readonly<Point3>, out: RiverSample): RiverSample {
    const { phase } = this;
    const phi = Math.atan2(z, y);
    const axis = RING + LONG_WAVE * Math.sin(3 * phi + phase) + SHORT_WAVE * Math.sin(7 * phi - phase);
    const distance = Math.abs(x - axis) * this.radius;
    const width = WIDTH + WIDTH_WAVE * Math.sin(5 * phi + phase);
    out.distance = distance;
    out.width = width;
    out.depth = RIVER_DEPTH * (1 - smoothBetween(0.65 * width, width + 0.35, distance));
    out.liquid = distance < width;
    out.wet = 1 - smoothBetween(width, width + RIVER_BANK, distance);
    out.axis = axis;
    out.phi = phi;
    return out;
  }
}
