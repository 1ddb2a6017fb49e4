import { Vector3 } from 'three';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { ArcadeGlobeWorld } from '../../../src/worlds/arcade-globe-world';
import type { ApocalypseBoss } from '../../../src/worlds/surface-apocalypse/boss/apocalypse-boss';
import { Gunner } from '../../engine/played/gunner';

/** Steps between two looks along the arc. */
const REACTION = 15;

/** Aims at the heart with a player's means, and fires when the gun is loaded. */
export function shootAtBoss(game: FlatGame, boss: ApocalypseBoss): void {
  const heart = boss.heart.getWorldPosition(new Vector3());
  const { globe } = game.layers;
  if (!(globe instanceof ArcadeGlobeWorld)) new Gunner(game).shoot([{ at: heart, entity: boss }]);
  else if (globe.globe.gunnery.solver.aimAt(heart)) game.publicGame.fire(game.player.heavy <= 0);
}

/** Yields before every step. He drives off whenever the boss throws or marks: forwards and backwards in turn. */
export function* beatBoss(game: FlatGame, bossNow: () => ApocalypseBoss | null): Generator<void> {
  const keys = game.publicGame;
  for (let step = 0; bossNow()?.alive !== false; step++) {
    const boss = bossNow();
    if (boss && boss.phase !== 'emerging') {
      const { attackClock, attackCount } = boss.clocks;
      const isThreatened = attackCount > 0 && attackClock > 3;
      keys.move(isThreatened ? (attackCount % 2 ? 1 : -1) : 0, 0);
      keys.key('Space', !isThreatened);
      if (step % REACTION === 0) shootAtBoss(game, boss);
    }
    yield;
  }
  keys.move(0, 0);
}
