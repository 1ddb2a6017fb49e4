export type PlanetDetail = 'lightweight' | 'detailed';

/** Lengths in m. */
export const CELL_PLANET_DEFAULTS = Object.freeze({
  radius: 220,
  detail: 'lightweight',
  /** The route is level this far from its middle, and blends into the land over the next stretch. */
  routeHalfWidth: 6,
  routeBlend: 12,
  /** Nothing grows this near to the arrival point, the north pole. */
  arrivalClearance: 24,
  trees: 320,
  rocks: 40,
} as const);

export const DEFAULT_PLANET_SEED = 7331;

/** Up to this radius a planet is lightweight by itself, and too small for a carved route, m. */
export const SMALL_PLANET_RADIUS = 180;

/** How a ground wants its collision patches kept. */
export interface ColliderPolicy {
  /** Half the side of a patch, m. */
  readonly half: number;
  /** Patches that are kept although nothing stands on them. */
  readonly maxIdle: number;
}

export const LIGHTWEIGHT_COLLIDER_POLICY: ColliderPolicy = Object.freeze({
  half: 42,
  maxIdle: 12,
});

/** A lightweight planet is called compact. */
export function isLightweightDetail(radius: number, detail?: string | null): boolean {
  if (detail === undefined || detail === null) return radius <= SMALL_PLANET_RADIUS;
  if (detail !== 'lightweight' && detail !== 'detailed') throw new Error(`Unknown cell-planet detail: ${detail}`);
  return detail === 'lightweight';
}

interface Detailed {
  readonly detail?: PlanetDetail | null;
}

interface DetailOwner extends Detailed {
  readonly terrain?: Detailed | null;
  readonly locations?: Detailed | null;
  readonly layout?: Detailed | null;
}

export function detailOf({ detail, terrain, locations, layout }: DetailOwner): PlanetDetail | null {
  return detail ?? terrain?.detail ?? locations?.detail ?? layout?.detail ?? null;
}
