import type { FlatGame } from '../../src/engine/runtime/start/flat-game';
import { globeGame } from '../../tests/play/games/globe-game';
import { playableGame } from '../../tests/play/games/playable-game';
import { inPeace } from '../../tests/worlds/arcade-globe-world/content/peaceful-globe';

const SEED = 4;

async function freeRange(map: string, enter?: (game: FlatGame) => Promise<unknown>) {
  const { game } = await playableGame(`mode=sandbox&world=${map}&seed=${SEED}`);
  await enter?.(game);
  const { error } = game.layers.state();
  if (error) throw new Error(`A world did not load: ${error}`);
  // In a record: `await` would ask the game itself for a part named `then`.
  return { game };
}

/** A game for each world, with the player at that world's start. */
export const QUIET_WORLDS = {
  'classic map': () => freeRange('classic'),
  'wide map': () => freeRange('wide'),
  async globe() {
    // Waves and the guards by the start would shell the player, and the step would be one of a battle.
    const { game } = inPeace(await globeGame(SEED));
    return { game };
  },
  'cell world': () => freeRange('classic', ({ travel }) => travel.enterCellWorld()),
  'cell planet': () => freeRange('classic', ({ travel }) => travel.enterCellPlanet()),
  underworld: () => freeRange('classic', ({ travel }) => travel.enterUnderworld()),
};

export type QuietWorld = keyof typeof QUIET_WORLDS;

export const isQuietWorld = (name: string): name is QuietWorld => name in QUIET_WORLDS;
