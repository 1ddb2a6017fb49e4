import type { RandomStream } from '../../../math/random-streams';

export type TreeSpecies = 'birch' | 'oak' | 'pine' | 'spruce' | 'willow' | 'poplar' | 'cypress' | 'palm' | 'dead';

export const TREE_SPECIES: Readonly<Record<TreeSpecies, string>> = {
  birch: 'БЕРЁЗА',
  oak: 'ДУБ',
  pine: 'СОСНА',
  spruce: 'ЕЛЬ',
  willow: 'ИВА',
  poplar: 'ТОПОЛЬ',
  cypress: 'КИПАРИС',
  palm: 'ПАЛЬМА',
  dead: 'СУХОЕ ДЕРЕВО',
};

interface TreeGrounds {
  /** A climate's id; an unknown one counts as temperate. */
  biome?: string;
  /** m */
  height?: number;
  /** Asked for by the temperate climate only: the others know their own trees. */
  conifer?: boolean;
  /** Drawn once, whatever the outcome. */
  random: RandomStream;
}

const BROADLEAVES = ['birch', 'oak', 'willow', 'poplar'] as const;
/** Taller trees on the coast are oaks, not willows. */
const TALLEST_WILLOW = 9; // m

/** What grows in a climate. */
export function pickTreeSpecies({
  biome = 'temperate',
  height = 10,
  conifer = false,
  random,
}: TreeGrounds): TreeSpecies {
  const draw = random();
  if (biome === 'arctic') return draw < 0.6 ? 'spruce' : 'pine';
  if (biome === 'desert') return 'dead';
  if (biome === 'coast') {
    if (draw < 0.22) return 'palm';
    if (draw < 0.43) return 'cypress';
    if (draw < 0.7) return 'pine';
    return height < TALLEST_WILLOW ? 'willow' : 'oak';
  }
  if (conifer) return draw < 0.48 ? 'spruce' : 'pine';
  return BROADLEAVES[Math.min(3, Math.floor(4 * draw))]!;
}
