/*
 * Times whole game steps on the globe while a bot drives the tank and craters open beside it. The
 * bot makes its decision in prepare, outside the clock. The crater is dug inside the step, just
 * before the game advances, so that the cost of changing the ground counts.
 */
import { lcgRandom } from '../../src/math/random-streams';
import { toTriple } from '../../src/math/vectors';
import type { Scene, Stage } from '../scene';

/** Loaded only when the scene is played: they build the whole game. */
async function bareDrive(): Promise<Stage> {
  const { globeGame, STEP } = await import('../../tests/play/games/globe-game');
  const { GlobeBot } = await import('../../tests/play/bots/globe-bot');
  const { bareBattle } = await import('../../tests/worlds/arcade-globe-world/bare-battle');
  const globe = await globeGame(42, bareBattle);
  const { game, world } = globe;
  const bot = new GlobeBot(globe, world.surface.site('grove'));
  const random = lcgRandom(5);
  let steps = 0;
  return {
    prepare: () => void bot.drive(),
    step() {
      // Counting up first puts the first crater at step 60 and not at the start; 3600 steps dig 60
      // of them, 16 to 36 m to one side.
      if (++steps % 60 === 0) {
        // Beside the way, where it falls on the tank's own patch.
        const place = world.globe.tank.frame().right.multiplyScalar((random() < 0.5 ? -1 : 1) * (16 + 20 * random()));
        world.surface.crater(place.add(game.player.pos), 6 + 8 * random(), 1.5);
      }
      game.layers.step(STEP, game.surfaceStep.step);
    },
    stages: world.stages,
    result: () => [...toTriple(game.player.pos), world.surface.revision],
  };
}

export const scenes: Scene[] = [
  {
    name: 'bare globe: a drive with a crater every second',
    phases: [{ name: 'a step', steps: 3600 }],
    build: bareDrive,
  },
];
