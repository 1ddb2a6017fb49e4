import { type BufferGeometry, Color, type Vector3 } from 'three';
import { smoothBetween } from '../../../../../math/scalars';
import { PLANT_FORMS } from './plant-forms';

/** What a spot is like, as told by the ground's colour; each 0..1. */
export interface Soil {
  turf: number;
  /** Turf in the shade of a wood. */
  wood: number;
  desert: number;
  stone: number;
  /** Slow waves over the planet, by which plants gather in drifts. */
  drift: number;
}

interface Species {
  form(isFar: boolean): BufferGeometry;
  /** Spots that are tried in each plot. */
  readonly tries: number;
  chance(soil: Readonly<Soil>): number;
  /** The least and the greatest, m. */
  readonly height: readonly [number, number];
  /** Share of the undergrowth's reach in which it is seen. */
  readonly reach: number;
  /** How far the wind moves its top, as a share of its height. */
  readonly sway: number;
  /** It floats on water, where nothing else grows. */
  readonly floats?: true;
  /** Neighbours take the same one. Without any, it has the ground's colour. */
  readonly colours?: readonly Color[];
}

const colours = (...hexes: number[]): Color[] => hexes.map((hex) => new Color(hex));

export const SPECIES: Record<keyof typeof PLANT_FORMS, Species> = {
  cilia: {
    form: PLANT_FORMS.cilia,
    tries: 70,
    chance: ({ turf, desert, drift }) => turf * (0.3 + drift) + 0.12 * desert * drift,
    height: [0.45, 1],
    reach: 0.7,
    sway: 0.22,
  },
  fern: {
    form: PLANT_FORMS.fern,
    tries: 6,
    chance: ({ turf, wood, drift }) => turf * (0.06 + smoothBetween(0.6 - 0.3 * wood, 0.9, drift)),
    height: [0.9, 1.9],
    reach: 1,
    sway: 0.1,
    colours: colours(0x5a9c62, 0x86aa4c, 0x56967c, 0x6aa254),
  },
  bells: {
    form: PLANT_FORMS.bells,
    tries: 16,
    chance: ({ turf, drift }) => turf * (0.02 + smoothBetween(0.62, 0.85, 1 - drift)),
    height: [0.7, 1.25],
    reach: 0.9,
    sway: 0.2,
    colours: colours(0xf08aa0, 0xffd060, 0xb898f0, 0xfff2dc),
  },
  lanterns: {
    form: PLANT_FORMS.lanterns,
    tries: 3,
    chance: ({ turf, drift }) => 0.8 * turf * smoothBetween(0.66, 0.92, drift),
    height: [1.6, 3.2],
    reach: 1,
    sway: 0.1,
    colours: colours(0xffb050, 0x7fe8d8, 0xffd98a, 0xf59ab4),
  },
  sponges: {
    form: PLANT_FORMS.sponges,
    tries: 4,
    chance: ({ turf, desert, drift }) => (0.8 * desert + 0.12 * turf) * smoothBetween(0.5, 0.9, drift),
    height: [0.9, 2.5],
    reach: 1,
    sway: 0.03,
    colours: colours(0x62b0a4, 0xe08c74, 0xa890c8, 0xf0d0a8),
  },
  pebbles: {
    form: PLANT_FORMS.pebbles,
    tries: 4,
    chance: ({ turf, desert, stone, drift }) => 0.1 + 0.6 * (stone + desert) * (1 - drift) + 2 * turf * (1 - turf),
    height: [0.22, 0.7],
    reach: 0.9,
    sway: 0,
    colours: colours(0xb8b0a0, 0xc8a888, 0x9aa8b0),
  },
  lilies: {
    form: PLANT_FORMS.lilies,
    tries: 2,
    chance: ({ drift }) => smoothBetween(0.35, 0.85, drift),
    height: [0.7, 1.2],
    reach: 1,
    sway: 0.05,
    floats: true,
    colours: colours(0xffa0c0, 0xfff0e0),
  },
  crystals: {
    form: PLANT_FORMS.crystals,
    tries: 3,
    chance: ({ stone, drift }) => stone * smoothBetween(0.35, 0.9, drift),
    height: [0.9, 2.6],
    reach: 1,
    sway: 0,
    colours: colours(0x7fd0f0, 0xb8a0f0),
  },
};

/** Of a unit direction whose ground has that colour. */
export function readSoil({ x, y, z }: Vector3, { r, g, b }: Color, out: Soil): Soil {
  out.stone = smoothBetween(0.88, 0.98, b / g);
  out.turf = smoothBetween(0.1, 0.26, (g - r) / g) * (1 - out.stone);
  out.wood = smoothBetween(0.35, 0.55, (g - r) / g);
  out.desert = 1 - smoothBetween(0.62, 0.74, g / r);
  out.drift = 0.5 + (ripple(x, y) + ripple(y, z) + ripple(z, x)) / 4.2;
  return out;
}

/** Waves of about 25 m. */
const ripple = (along: number, across: number): number => Math.sin(53 * along + 1.8 * Math.sin(37 * across));
