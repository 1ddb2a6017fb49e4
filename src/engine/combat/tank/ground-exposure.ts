import { clamp } from '../../../math/scalars';
import type { SoilState } from '../../contracts/korvant-game';

/** The ground as a tank feels it; the surface conditions of any world fit. */
export interface ExposedSurface {
  depth?: number;
  viscosity?: number;
  grip?: number;
  drag?: number;
}

export interface ExposureReading {
  /** Factor on the tracks' traction. */
  grip: number;
  /** Horizontal resistance in 1/s. */
  drag: number;
  /** How far an enemy is drawn into the ground, m. */
  sink: number;
  /** Hit points lost to flooding in this step. */
  damage: number;
  /** An enemy with too much mud on its tracks to get away. */
  stuck: boolean;
  water: number;
  mud: number;
  stalled: number;
  flood: number;
}

const MOST_MUD = 15;
/** Deeper than this floods a tank that stays, m. */
const FLOODING_DEPTH = 0.9;
/** Seconds until water comes in, and from there until it is full. */
const FLOODING_TIME = 7;

/** The report of a tank that stands clean on firm ground. */
export function drySoil(name: string): SoilState & { grip: number } {
  return { name, grip: 1, depth: 0, water: 0, mud: 0, stalled: 0, flood: 0 };
}

/** What standing and driving on the ground has done to one tank so far. */
export class GroundExposure {
  /** Seconds in deep liquid. */
  water = 0;
  mud = 0;
  /** Seconds of driving without getting anywhere. */
  stalled = 0;
  /** 0 to 1. */
  flood = 0;
  private readonly reading: ExposureReading = {
    grip: 1,
    drag: 0,
    sink: 0,
    damage: 0,
    stuck: false,
    water: 0,
    mud: 0,
    stalled: 0,
    flood: 0,
  };

  constructor(readonly enemy = false) {}

  /** `mudFactor` above 1 gathers less mud. The reading is written over by the next call. */
  update(dt: number, surface: ExposedSurface, speed = 0, throttle = 0, mudFactor = 1): Readonly<ExposureReading> {
    const { depth = 0, viscosity = 0, grip = 1, drag = 0 } = surface;
    this.water = depth > FLOODING_DEPTH ? this.water + dt : Math.max(0, this.water - 2 * dt);
    this.mud =
      viscosity !== 0 ? clamp(this.mud + (dt * viscosity) / mudFactor, 0, MOST_MUD) : Math.max(0, this.mud - 0.5 * dt);
    this.stalled = throttle !== 0 && speed < 1.4 ? this.stalled + dt : Math.max(0, this.stalled - 0.5 * dt);
    this.flood = clamp((this.water - FLOODING_TIME) / FLOODING_TIME, 0, 1);
    const { reading, enemy, water, mud, stalled, flood } = this;
    reading.grip = enemy
      ? clamp(clamp((1 - 0.4 * viscosity) * (1 - mud / 5), 0.03, 1) * grip, 0.03, 1)
      : clamp(clamp(1 - (0.18 * viscosity) / Math.max(0.5, mudFactor), 0.62, 1) * grip, 0.45, 1.1);
    reading.drag = drag + (depth > 0.25 ? clamp(0.12 * depth, 0.05, 0.55) : 0);
    reading.sink = enemy ? Math.min(0.65, 0.05 * mud) : 0;
    reading.damage = flood * (depth > 2 ? 12 : 5) * dt;
    reading.stuck = enemy && mud > 7;
    reading.water = water;
    reading.mud = mud;
    reading.stalled = stalled;
    reading.flood = flood;
    return reading;
  }
}
