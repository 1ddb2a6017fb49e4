import type { WorldProfile } from '../../../catalogues/maps';
import type { RoadVehicleType } from '../../../catalogues/road-vehicles';
import { colourFractions } from '../../../math/colours';
import { smoothRamp } from '../../../math/scalars';
import type { Triple } from '../../../math/vectors';

export type ClimateId = 'arctic' | 'desert' | 'temperate' | 'coast';

export interface Climate {
  readonly id: ClimateId;
  /** Shown on the wide map's climate label. */
  readonly name: string;
  /** The land colour on the chart. */
  readonly color: number;
  /** The body paint of road vehicles that live here. */
  readonly paint: number;
  /** Road vehicles are picked evenly from this list: a repeated type comes more often. */
  readonly types: readonly RoadVehicleType[];
}

export const CLIMATES: Readonly<Record<ClimateId, Climate>> = {
  arctic: {
    id: 'arctic',
    name: 'АРКТИКА',
    color: 0xd3e5e9,
    paint: 0xe2e8df,
    types: ['truck', 'apc', 'truck', 'tanker'],
  },
  desert: {
    id: 'desert',
    name: 'БАЙКОНУР',
    color: 0xcda66b,
    paint: 0xc8aa75,
    types: ['tanker', 'truck', 'apc', 'truck'],
  },
  temperate: {
    id: 'temperate',
    name: 'СРЕДНЯЯ ПОЛОСА',
    color: 0x819c64,
    paint: 0x69816b,
    types: ['car', 'truck', 'car', 'apc'],
  },
  coast: {
    id: 'coast',
    name: 'ЧЁРНОЕ МОРЕ',
    color: 0x879d82,
    paint: 0x608396,
    types: ['apc', 'tanker', 'truck', 'apc'],
  },
};

/** How much of each climate a place has; the four sum to 1. */
export type BiomeWeights = Record<ClimateId, number>;

/** What the ground needs to know of a map. */
export type MapIdentity = Readonly<Pick<WorldProfile, 'id'>>;

/** The climate that names a place: a quarter of the wide map, the temperate one everywhere else. */
export function climateAt(profile: MapIdentity, x: number, z: number): Climate {
  if (profile.id === 'classic') return CLIMATES.temperate;
  if (z < 0) return x < 0 ? CLIMATES.arctic : CLIMATES.desert;
  return x < 0 ? CLIMATES.temperate : CLIMATES.coast;
}

/** The wide map's climates run into each other over 80 m across x = 0 and 90 m across z = 0. */
export function biomeWeights(
  x: number,
  z: number,
  out: BiomeWeights = { arctic: 0, desert: 0, temperate: 0, coast: 0 },
): BiomeWeights {
  const east = smoothRamp((x + 40) / 80);
  const south = smoothRamp((z + 45) / 90);
  out.arctic = (1 - east) * (1 - south);
  out.desert = east * (1 - south);
  out.temperate = (1 - east) * south;
  out.coast = east * south;
  return out;
}

const BEACHES: Readonly<Record<ClimateId, number>> = {
  arctic: 0xbdd7e0,
  coast: 0xc8b487,
  temperate: 0xc3b088,
  desert: 0xc3b088,
};
const BEACH_HEIGHT = 0.9;
const CHART_SNOW = 0xe1e9e8;
const CHART_SNOW_HEIGHT = 75;

/** The land colour of the wide map's chart; undefined on the classic map, which is drawn in one green. */
export function biomeTerrainColor(profile: MapIdentity, x: number, z: number, height: number): Triple | undefined {
  if (profile.id === 'classic') return undefined;
  const weights = biomeWeights(x, z);
  const mixed: Triple = [0, 0, 0];
  for (const climate of Object.values(CLIMATES)) {
    const share = weights[climate.id];
    // Most places have but one climate.
    if (share === 0) continue;
    const snowy = height > CHART_SNOW_HEIGHT && climate.id !== 'desert';
    const colour = height < BEACH_HEIGHT ? BEACHES[climate.id] : snowy ? CHART_SNOW : climate.color;
    const [red, green, blue] = colourFractions(colour);
    mixed[0] += red * share;
    mixed[1] += green * share;
    mixed[2] += blue * share;
  }
  return mixed;
}
