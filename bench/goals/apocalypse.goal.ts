/*
 * Turns the timed phases of the apocalypse scenes into readings with limits, and adds a draw-call
 * goal for the boss fight; phases are picked by position, so their order in a scene matters.
 */
import { type Goals, ms } from '../goal';
import { APOCALYPSE } from '../scenes/apocalypse.scene';
import { BATTLES } from './browser/battles';
import { drawCallGoal } from './draw-calls';

/** For the steps in which the summit opens and the boss bursts, ms. */
const GREAT_MOMENTS = [
  { scene: APOCALYPSE.wide, limit: 30 },
  { scene: APOCALYPSE.globe, limit: 80 },
];

export const goals: Goals = (timingsOf) => [
  {
    name: `one step of the ${APOCALYPSE.wide}`,
    async measure() {
      // Phase 2 lies between the opening (1) and the burst (3); `battleStepGoal` has the same
      // limits but reads phase 0.
      const { median, most, worst } = (await timingsOf(APOCALYPSE.wide))[2]!;
      return [ms('median', median, 2), ms('95 %', most, 5), ms('worst', worst, 25)];
    },
  },
  ...GREAT_MOMENTS.map(({ scene, limit }) => ({
    name: `the great moments of the ${scene}`,
    async measure() {
      // Takes phases 1 and 3, so a scene needs at least four. Their worst step counts, since a
      // median would hide a single long one.
      const [, opening, , burst] = await timingsOf(scene);
      return [ms('the summit opens', opening!.worst, limit), ms('the boss bursts', burst!.worst, limit)];
    },
  })),
  drawCallGoal('the boss fight', [BATTLES.boss.query], undefined, "startBattle('boss')"),
];
