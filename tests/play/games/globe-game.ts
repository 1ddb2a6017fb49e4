import { type WorldLoaders, worldLoaders } from '../../../src/engine/runtime/layers/world-loaders';
import { ArcadeGlobeWorld } from '../../../src/worlds/arcade-globe-world';
import type { BuildBattle } from '../../../src/worlds/arcade-globe-world/world/collaborators';
import { playableGame, stepGame } from './playable-game';

export const STEP = 1 / 60;

export const globeQuery = (seed: number): string => `mode=sandbox&world=arcade-globe&seed=${seed}`;

/** The whole game with the player on the globe of a code: with its real battle, unless another is given. */
export async function globeGame(seed = 42, battle?: BuildBattle, standIns: Partial<WorldLoaders> = {}) {
  const loaders = { ...worldLoaders, ...standIns };
  if (battle) loaders.globe = async (ctx) => new ArcadeGlobeWorld(ctx, battle);
  const { game, host } = await playableGame(globeQuery(seed), loaders);
  const world = game.layers.globe;
  if (!(world instanceof ArcadeGlobeWorld)) throw new Error('The globe did not load');
  return {
    game,
    host,
    world,
    /** Fixed steps, until the time is up or `beforeStep` answers true. */
    pass(seconds: number, beforeStep?: () => unknown): void {
      for (let step = 0; step < Math.round(seconds / STEP) && beforeStep?.() !== true; step++) stepGame(game);
    },
    /** The real loop: steps, cameras and page. */
    frames(count: number): void {
      for (let frame = 0; frame < count; frame++) host.frame();
    },
  };
}

export type GlobeGame = Awaited<ReturnType<typeof globeGame>>;
