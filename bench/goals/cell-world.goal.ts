/*
 * Times entering, aiming and fighting in the cell world. A running game lends its context to a
 * second world, built only for the clock, and then serves for the aim previews; the fight's
 * figures are read from scene timings.
 */
import { CellWorld } from '../../src/worlds/cell-world';
import { cellGame, OPERATION } from '../../tests/play/games/cell-game';
import { type Goals, ms } from '../goal';
import { drawCallGoal } from './draw-calls';

/**
 * Odd, so that the sorted times have a true middle: 101 >> 1 is 50, with fifty on either side.
 */
const PREVIEWS = 101;

export const goals: Goals = (timingsOf) => [
  {
    name: 'entering and aiming in the cell world',
    async measure() {
      const { game, world } = await cellGame();
      let began = performance.now();
      new CellWorld(world.ctx);
      const building = performance.now() - began;
      // Aimed once, before the loop and off the clock.
      game.aim.aimTurretAt(world.parts.enemies.entities[1]!.aimPoint().toArray());
      const previews = Array.from({ length: PREVIEWS }, () => {
        began = performance.now();
        game.aimPreview.updateAimPreview();
        return performance.now() - began;
      }).sort((a, b) => a - b);
      return [
        ms('building the world', building, 400),
        ms('an aim preview that ends on a virus, median', previews[PREVIEWS >> 1]!, 2),
      ];
    },
  },
  {
    name: 'one step of the fight in the cell world',
    async measure() {
      const { median, most, worst } = (await timingsOf('fight in the cell world'))[0]!;
      return [ms('median', median, 1), ms('95 %', most, 2.5), ms('worst', worst, 15)];
    },
  },
  drawCallGoal('the cell world', [OPERATION], 150),
];
