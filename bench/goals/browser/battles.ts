const operation = (id: string): string => `mode=operations&world=wide&operation=${id}&seed=7`;

/** By their names in `battle-player.js`, with the query of the run that each is fought in. */
export const BATTLES = {
  village: { place: 'a village of the wide map', query: 'mode=contracts&world=wide&seed=4' },
  globe: { place: 'the globe', query: 'mode=campaign&world=arcade-globe&seed=4' },
  cell: { place: 'the cell world', query: operation('cell-stranger') },
  planet: { place: 'the cell planet', query: operation('cell-orbit') },
  foundry: { place: "the underworld's foundry", query: operation('cave-light') },
  boss: { place: 'the boss fight', query: 'mode=sandbox&world=wide&seed=7' },
} as const;
