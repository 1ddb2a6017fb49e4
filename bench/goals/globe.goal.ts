/*
 * Limits the bare globe's step, its first entry and its draw calls. The step comes from scene
 * timings and the draw calls from a shared helper; the entry is timed here on a second world, made
 * with the context of a game already running.
 */
import { type Goals, ms } from '../goal';
import { drawCallGoal } from './draw-calls';

const STARTS = ['mode=sandbox&world=arcade-globe&seed=42', 'mode=sandbox&world=arcade-globe&seed=7'];

export const goals: Goals = (timingsOf) => [
  {
    name: 'one step of the bare globe',
    async measure() {
      const { median, most, worst } = (await timingsOf('bare globe: a drive with a crater every second'))[0]!;
      return [ms('median', median, 0.5), ms('95 %', most, 2), ms('worst', worst, 12)];
    },
  },
  {
    name: 'the first entry of the globe',
    async measure() {
      // Imported inside the goal and before the clock starts, so that loading these modules is no
      // part of the entry.
      const { globeGame } = await import('../../tests/play/games/globe-game');
      const { ArcadeGlobeWorld } = await import('../../src/worlds/arcade-globe-world');
      const { buildBattle } = await import('../../src/worlds/arcade-globe-world/battle/build-battle');
      const { world } = await globeGame();
      const began = performance.now();
      let populating = 0;
      // The callback's time lies within the outer one, so the two figures overlap and must not be
      // added.
      new ArcadeGlobeWorld(world.ctx, (host) => {
        const from = performance.now();
        const battle = buildBattle(host);
        populating = performance.now() - from;
        return battle;
      }).enter();
      return [
        ms('building and entering', performance.now() - began, 2000),
        ms('of that, content and entry corridor', populating, 1200),
      ];
    },
  },
  drawCallGoal('the globe', STARTS),
  drawCallGoal("the globe's atlas", STARTS, undefined, "dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyM' }))"),
];
