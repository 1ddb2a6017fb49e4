import type { RandomStream } from '../../../../math/random-streams';
import { smoothBetween } from '../../../../math/scalars';
import { type Crop, HEADLAND } from '../../ground/drawing/fields';
import type { FormId } from './forms';

/** What the ground is like at a place. Shares are 0 to 1. */
export interface Habitat {
  /** Over the sea, m. */
  height: number;
  green: number;
  snow: number;
  rock: number;
  desert: number;
  crest: number;
  /** Two patterns of patches: things keep company, and leave clearings. */
  thicket: number;
  drift: number;
  /** Tells one drift of flowers from the next. */
  variety: number;
  crop: Crop | undefined;
  /** To the border of the crop's parcel, m. */
  border: number;
}

export interface Species {
  readonly form: FormId;
  readonly colours: readonly number[];
  /** Least and greatest radius, m; and height to radius. */
  readonly size: readonly [number, number];
  readonly tall: number;
}

const HEDGE: Species = { form: 'bush', colours: [0x487f44, 0x5a8f48], size: [1.2, 1.7], tall: 0.85 };

/** Each with the share of the candidates that it takes at a place. Nothing is tall enough to hide a tank. */
const WILD: readonly (Species & { share(at: Habitat): number })[] = [
  {
    form: 'stalks',
    colours: [0x7c9a55, 0x9aa560, 0x6c9455],
    size: [0.55, 0.95],
    tall: 1.9,
    share: (at) => (at.height < 0.8 ? 0.95 * patch(at.drift, 0.42) * (1 - at.snow) : 0),
  },
  {
    form: 'bush',
    colours: [0x3f7d3a, 0x5a9440, 0x74a040, 0x37704a],
    size: [0.6, 1.6],
    tall: 0.9,
    share: (at) => at.green ** 2 * (0.02 + 0.36 * patch(at.thicket, 0.64)),
  },
  {
    form: 'flowers',
    colours: [0xf6f0dc, 0xf4c430, 0xe0553c, 0xf6f0dc, 0x8f8fe0],
    size: [0.8, 1.25],
    tall: 1,
    share: (at) => at.green ** 2 * (0.015 + 0.65 * patch(at.drift, 0.63)),
  },
  {
    form: 'blades',
    colours: [0x6a9c3e, 0x86ac48],
    size: [0.6, 1],
    tall: 0.95,
    share: (at) => at.green * (0.05 + 0.25 * patch(at.thicket, 0.52)),
  },
  {
    form: 'stones',
    colours: [0x9a988a, 0x86887e],
    size: [0.4, 1.1],
    tall: 1,
    share: (at) => at.green * (0.008 + 0.1 * patch(1 - at.thicket, 0.75) + 0.2 * at.rock),
  },
  {
    form: 'stones',
    colours: [0xb89c80, 0xcab89a, 0xa09284],
    size: [0.3, 1.3],
    tall: 1,
    share: (at) => arid(at) * (0.04 + 0.25 * patch(1 - at.thicket, 0.6) + 0.15 * at.rock + 0.12 * at.crest),
  },
  {
    form: 'blades',
    colours: [0xd8c48c, 0xbcb078, 0xa2ac74],
    size: [0.5, 1],
    tall: 0.95,
    share: (at) => arid(at) * (0.04 + 0.35 * patch(at.drift, 0.55) + 0.3 * at.crest),
  },
  {
    form: 'bush',
    colours: [0x8f9c6a, 0x7c9670, 0xa8a070],
    size: [0.5, 1.15],
    tall: 0.8,
    share: (at) => arid(at) * (0.012 + 0.16 * patch(at.thicket, 0.6)),
  },
  {
    form: 'cactus',
    colours: [0x74a070, 0x88ac78],
    size: [1, 1.6],
    tall: 1,
    share: (at) => at.desert * arid(at) ** 6 * (0.006 + 0.04 * patch(at.thicket, 0.5)),
  },
  {
    form: 'stones',
    colours: [0x7b8896, 0x98a4b0, 0xd4e2ee],
    size: [0.4, 1.4],
    tall: 1,
    share: (at) => at.snow * (0.02 + 0.25 * patch(1 - at.thicket, 0.6) + 0.1 * at.rock),
  },
  {
    form: 'bush',
    colours: [0x7c9c94, 0xadc6c6, 0xd4e4ea],
    size: [0.6, 1.3],
    tall: 0.75,
    share: (at) => at.snow * (0.006 + 0.2 * patch(at.thicket, 0.62)),
  },
  {
    form: 'blades',
    colours: [0xc0ac88, 0xa89078],
    size: [0.45, 0.8],
    tall: 1.2,
    share: (at) => at.snow * 0.18 * patch(at.drift, 0.66),
  },
];

/** What stands at a place, if anything. */
export function speciesAt(at: Habitat, random: RandomStream): Species | undefined {
  const { crop } = at;
  if (crop && at.border < HEADLAND) return at.thicket > 0.3 ? HEDGE : undefined;
  if (crop)
    return at.border > 1.6 * HEADLAND
      ? { form: crop.form, colours: [crop.plant], size: [1.1, 1.3], tall: 0.85 }
      : undefined;
  let luck = random();
  for (const species of WILD) {
    luck -= species.share(at);
    if (luck < 0) return species;
  }
  return undefined;
}

function patch(pattern: number, from: number): number {
  return smoothBetween(from, from + 0.14, pattern);
}

function arid({ green, snow }: Habitat): number {
  return (1 - green) * (1 - snow);
}
