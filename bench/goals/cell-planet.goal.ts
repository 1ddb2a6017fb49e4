/*
 * Measures the cell planet both directly and through shared helpers. A running game supplies the
 * context for timing a second construction of the world and presses of its orbital sight, while
 * scene timings and draw calls cover steps and pictures. The two kinds share no state.
 */
import { fibonacciDirection } from '../../src/math/golden-spiral';
import { CellPlanetWorld } from '../../src/worlds/cell-planet-world';
import { OPERATION, planetGame } from '../../tests/play/games/planet-game';
import { battleStepGoal, type Goals, ms } from '../goal';
import { BREAKING } from '../scenes/cell-planet.scene';
import { drawCallGoal } from './draw-calls';

const PLACES = 24;

function timed(action: () => unknown): number {
  const began = performance.now();
  action();
  return performance.now() - began;
}

export const goals: Goals = (timingsOf) => [
  {
    name: 'building the cell planet, and its orbital sight',
    async measure() {
      const { game, world, pass } = await planetGame();
      game.godMode.set(true);
      const presses = Array.from({ length: PLACES }, (_, place) => {
        // The move and the pass after it stay outside the timer, so a figure holds presetOrbit
        // alone, from another of the 24 directions each time.
        world.relocate(fibonacciDirection(place, PLACES).toArray());
        pass(1);
        return timed(() => world.presetOrbit());
      });
      const building = timed(() => new CellPlanetWorld(world.ctx));
      return [ms('building the world', building, 1500), ms('one press of O, worst', Math.max(...presses), 30)];
    },
  },
  ...Object.values(BREAKING).map((scene) => ({
    name: scene,
    // Only the first timing of the scene is read; an empty list would throw here.
    measure: async () => [ms('that step, median', (await timingsOf(scene))[0]!.median, 25)],
  })),
  battleStepGoal('battle on the cell planet', timingsOf),
  drawCallGoal('the cell planet', [OPERATION]),
  drawCallGoal("the cell planet's atlas", [OPERATION], 400, '__tank.planetAtlas()'),
];
