/*
 * Plays one boss fight on either of two maps, with a script that counts steps. `prepare` keeps the
 * boss alive, shoots at him and kills him at a fixed step, and `step` then advances the game. The
 * phases are cut to match that script, so both rest on the same constants.
 */
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { shootAtBoss } from '../../tests/play/bots/boss-bot';
import { apocalypseGame, type MapName } from '../../tests/play/games/apocalypse-game';
import type { Scene, Stage } from '../scene';

export const APOCALYPSE = { wide: 'apocalypse on the wide map', globe: 'apocalypse on the globe' };

/** The steps in which the summit opens and the boss dies, counted from 0; he bursts so many steps later. */
const OPENS = 198;
const DIES = 3400;
const BURSTS_AFTER = 20;

async function apocalypseOn(map: MapName): Promise<Stage> {
  const { game, apocalypse } = await apocalypseGame(map);
  let step = 0;
  return {
    prepare() {
      const { boss } = apocalypse;
      // The count goes up in the first operand, so it also runs while there is no boss yet or he
      // is still emerging.
      if (step++ > DIES || !boss || boss.phase === 'emerging') return;
      // He lasts until his hour, and rages in the second half.
      boss.hp = boss.hpMax * (step < DIES / 2 ? 1 : 0.45);
      // Reached once, in step 3400: the count is then 3401, and from the next step on the check
      // above returns early.
      if (step > DIES) boss.hitDamage(Number.POSITIVE_INFINITY);
      else shootAtBoss(game, boss);
    },
    step: () => game.layers.step(FIXED_STEP, game.surfaceStep.step),
    result: () => [...game.player.pos, apocalypse.volcano.cubes.landed, apocalypse.strikes.strikeCount],
  };
}

/**
 * The lengths are 197, 3, 3219, 3 and 178, together 3600. Each short phase has its event in the
 * middle: steps 197 to 199 hold 198, and steps 3419 to 3421 hold 3420.
 */
const phases = [
  { name: 'the quake', steps: OPENS - 1 },
  { name: 'the summit opens', steps: 3 },
  { name: 'the fight', steps: DIES + BURSTS_AFTER - OPENS - 3 },
  { name: 'the boss bursts', steps: 3 },
  { name: 'his pieces fall', steps: 3600 - DIES - BURSTS_AFTER - 2 },
];

export const scenes: Scene[] = [
  { name: APOCALYPSE.wide, phases, build: () => apocalypseOn('wide') },
  { name: APOCALYPSE.globe, phases, build: () => apocalypseOn('globe') },
];
