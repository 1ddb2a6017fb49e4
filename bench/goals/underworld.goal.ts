/*
 * Measures what the underworld costs: a step of its fight, building it, finding a heading in it,
 * and its draw calls. The step times come from a scene by way of `timingsOf`, building and walking
 * are clocked here directly, and `drawCallGoal` gets a script for the page.
 */
import { Vector3 } from 'three';
import { Underworld } from '../../src/worlds/underworld';
import { SPECIES } from '../../src/worlds/underworld/creatures/species';
import type { Walker } from '../../src/worlds/underworld/movement/walker';
import { caveGame } from '../../tests/play/games/cave-game';
import { type Goals, ms } from '../goal';
import { FOUNDRY_BATTLE } from '../scenes/underworld.scene';
import { BATTLES } from './browser/battles';
import { drawCallGoal } from './draw-calls';

const TRIES = 400;
/** Runs in the page: before the halls, with the creatures awake and the smoke of several shots about. */
const FIGHT = `startBattle('foundry').then(() => {
  for (let shot = 0; shot < 5; shot++) {
    __tank.lowerAimAt([12 * shot - 24, 3, 5]); KorvantGame.fire(shot === 3); __tank.lowerAdvance(shot < 4 ? 1.5 : 0.2);
  }
})`;

/**
 * Fits synchronous work only: a promise returned by `work` would not be awaited, and the clock
 * would stop too early.
 */
function millisecondsOf(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

export const goals: Goals = (timingsOf) => [
  {
    name: `one step of the ${FOUNDRY_BATTLE}`,
    async measure() {
      const { median, most, worst } = (await timingsOf(FOUNDRY_BATTLE))[0]!;
      return [ms('median', median, 1), ms('95 %', most, 4), ms('worst', worst, 25)];
    },
  },
  {
    name: 'building the underworld, and a hindered walker in it',
    async measure() {
      // The game only lends its `ctx`; the world that is clocked is a further one, built from it.
      const { ctx } = (await caveGame()).world;
      let world!: Underworld;
      const building = millisecondsOf(() => {
        world = new Underworld(ctx);
      });
      // In the room's machine, which blocks every heading.
      const { interior, outward } = world.expanse.rooms[3]!;
      // The position is a clone, so that moving the walker can't shift the room's own `interior`.
      const walker: Walker = { species: SPECIES.brute, pos: interior.clone(), yaw: 0, radius: 5 };
      const goal = new Vector3().copy(interior).addScaledVector(outward, -30);
      // Without a waypoint it would try no heading at all.
      world.cave.navigation.guide = () => goal;
      const walking = millisecondsOf(() => {
        for (let turn = 0; turn < TRIES; turn++) world.cave.movement.walkYaw(walker, goal);
      });
      // The route's mode is read after the tries, so that the reading tells which way of walking
      // was timed. Its figure is a mean: 100 ms for 400 tries give 0.25 ms, under the limit of
      // 0.3.
      return [ms('first descent', building, 1200), ms(`one walkYaw, ${walker.walkRoute?.mode}`, walking / TRIES, 0.3)];
    },
  },
  drawCallGoal('the underworld', [BATTLES.foundry.query], 150, '__tank.enterUnderworld()'),
  drawCallGoal('a fight in the foundry', [BATTLES.foundry.query], 200, FIGHT),
];
