import type { Vector3 } from 'three';
import { surfaceFrame } from '../../../planet-trajectory';
import { directionAt } from '../../surface/arcs';
import type { BarePlanet } from '../../surface/bare-planet';

/** A piece of land with a raider and an activity site. (u, v) are m of arc along its `right` and its `forward`. */
export interface HomeRegion {
  readonly id: string;
  readonly name: string;
  readonly kind: string;
  readonly normal: Vector3;
  readonly position: Vector3;
  readonly right: Vector3;
  readonly forward: Vector3;
  readonly raiderSpawn?: { readonly u: number; readonly v: number };
  readonly raiderPatrol?: readonly (readonly [number, number])[];
  point(u?: number, v?: number, height?: number): Vector3;
}

export const APPROACH_ID = 'approach-patrol';
export const ARRIVAL_ID = 'quiet-origin';
export const MOST_REGIONS = 12;

/** Where every region has its receptor, and its clot or pore. Nothing is built within `radius` m of them. */
export const ACTIVITY_PADS = {
  receptor: { u: -40, v: -36, radius: 12 },
  threat: { u: 0, v: 42, radius: 14 },
} as const;

const APPROACH = { compact: { u: -18, v: 38 }, detailed: { u: -80, v: 145 } };

export function firstRegions<Region>(regions: readonly Region[], limit: number): Region[] {
  return regions.slice(0, Math.max(0, Math.min(MOST_REGIONS, Number.isFinite(limit) ? limit : MOST_REGIONS)));
}

/** The first fight, in sight of the place of arrival. */
export function buildFrontierIntroRegion({ locations, terrain }: BarePlanet): HomeRegion {
  const arrival = locations.locations[0]!;
  const { u, v } = terrain.compact ? APPROACH.compact : APPROACH.detailed;
  const position = locations.point(arrival, u, v);
  const normal = terrain.upAt(position);
  const { right, forward } = surfaceFrame(terrain.normalAt(normal), arrival.forward);
  return {
    id: APPROACH_ID,
    name: 'Заражённый дозор',
    kind: 'approach',
    position,
    normal,
    right,
    forward,
    raiderSpawn: { u: 0, v: 0 },
    raiderPatrol: [
      [-18, -8],
      [18, 8],
      [0, 22],
    ],
    point: (u = 0, v = 0, height = 0) =>
      terrain.surfacePoint(directionAt({ normal, right, forward }, u, v, terrain.radius), height),
  };
}

export interface FrontierOptions {
  /** So many of the planet's regions are peopled. */
  readonly limit?: number;
  readonly introRegion?: HomeRegion | null;
}
