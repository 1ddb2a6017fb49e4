import { colourFractions, inLinearLight } from '../../../math/colours';
import type { Triple } from '../../../math/vectors';
import type { ClimateId } from './climates';

/** In the order that the terrain stores per face: changing it breaks captured maps. */
export const GROUND_KINDS = ['grass', 'sand', 'rock', 'wet', 'road'] as const;
export type GroundKind = (typeof GROUND_KINDS)[number];

export interface GroundMaterial {
  /** Shown to the player. */
  readonly name: string;
  /** Factor on the tracks' traction. */
  readonly grip: number;
  /** Horizontal resistance in 1/s. */
  readonly drag: number;
  /** How strongly the drawn ground is speckled. */
  readonly grain: number;
}

export const GROUND_MATERIALS: Readonly<Record<GroundKind, GroundMaterial>> = {
  grass: { name: 'ТРАВА', grip: 1, drag: 0.012, grain: 0.1 },
  sand: { name: 'ПЕСОК', grip: 0.84, drag: 0.07, grain: 0.055 },
  rock: { name: 'КАМЕНЬ', grip: 1.04, drag: 0.009, grain: 0.18 },
  wet: { name: 'ВЛАЖНЫЙ ГРУНТ', grip: 0.74, drag: 0.075, grain: 0.035 },
  road: { name: 'УКАТАННЫЙ ГРУНТ', grip: 1, drag: 0.015, grain: 0.08 },
};

/** What churned ground is called, whatever it was before. */
export const BARE_GROUND = 'ОБНАЖЁННЫЙ ГРУНТ';

/** The kinds that mix with each other; a road covers them all. */
type BlendedKind = Exclude<GroundKind, 'road'>;
export type GroundPalette = Readonly<Record<BlendedKind, Readonly<Triple>>>;

export const GROUND_PALETTES: Readonly<Record<ClimateId, GroundPalette>> = {
  temperate: palette(0x819767, 0xb7a781, 0x8b877e, 0x67745d),
  coast: palette(0x879d82, 0xc6b287, 0x89897e, 0x71806c),
  arctic: palette(0xd3e5e9, 0xc0ceca, 0x9cbbc4, 0x9eb8bd),
  desert: palette(0xbca475, 0xcda66b, 0xa8815d, 0x9f8760),
};

function palette(grass: number, sand: number, rock: number, wet: number): GroundPalette {
  return {
    grass: colourFractions(grass),
    sand: colourFractions(sand),
    rock: colourFractions(rock),
    wet: colourFractions(wet),
  };
}

/** Roads are painted in linear light, the rest of the ground in plain fractions. */
export const ROAD_COLOUR: Readonly<Triple> = inLinearLight(colourFractions(0xb5a684));
export const SNOW_COLOUR: Readonly<Triple> = colourFractions(0xe1e9e8);

export type MudKind = 'clay' | 'silt' | 'oil';

export interface MudMaterial {
  readonly name: string;
  /** How fast it clogs the tracks. */
  readonly viscosity: number;
  readonly color: number;
}

export const MUD_KINDS: Readonly<Record<MudKind, MudMaterial>> = {
  clay: { name: 'ГЛИНА', viscosity: 1.1, color: 0x978b64 },
  silt: { name: 'ИЛ', viscosity: 1.6, color: 0x547d70 },
  oil: { name: 'МАСЛЯНАЯ ЛУЖА', viscosity: 0.7, color: 0x506778 },
};
