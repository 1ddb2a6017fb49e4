export type ChainSiteId = 'sawmill' | 'watergarden' | 'giantyard';
export type ChainTreeSpecies = 'pine' | 'topiary' | 'baobab';

export interface ChainSite {
  id: ChainSiteId;
  name: string;
  /** Tells the player what to knock out. */
  hint: string;
  tree: ChainTreeSpecies;
}

/** Small yards where one good shot brings everything down. The order fixes who chooses a place first. */
export const CHAIN_SITES: readonly Readonly<ChainSite>[] = [
  {
    id: 'sawmill',
    name: 'ЛЕСОПИЛКА НА ЧЕСТНОМ СЛОВЕ',
    hint: 'Выбей пень длинной сосны. Дерево → козлы → перекладина → забор.',
    tree: 'pine',
  },
  {
    id: 'watergarden',
    name: 'САД ПЕРЕВЁРНУТЫХ ЁЛОК',
    hint: 'Выбей ноги бака. Если он опёрся на обломки, добей оставшиеся стойки.',
    tree: 'topiary',
  },
  {
    id: 'giantyard',
    name: 'ДВОР ВЕЛИКАНА',
    hint: 'Сбей красную подпорку: большая груша прокатится сквозь двор.',
    tree: 'baobab',
  },
];
