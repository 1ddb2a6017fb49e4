import { createOpenFire, isEnemyTank } from '../../../engine/library';
import { beats } from '../../../math/scalars';
import type { GlobeHost } from '../world/collaborators';
import type { WorldCombatCallbacks } from './combat-callbacks';
import type { GlobePuffs } from './globe-puffs';
import type { TargetIndex } from './target-index';

type OpenFire = WorldCombatCallbacks['fire'];

const BURNT = { source: 'environment' };
const EXHAUST = { puffsPerSecond: 10, reach: 11 /* m */, damagePerSecond: 18 };

/** Tanks burn through their own `damage`: a crew in a fire can't aim. */
export function createGlobeFire({ ctx }: Pick<GlobeHost, 'ctx'>, index: TargetIndex, puffs: GlobePuffs): OpenFire {
  return createOpenFire({
    battle: { player: ctx.player, playerSpec: ctx.spec },
    puff: (point) => puffs.fire(point),
    near: index.near,
    tanksAmong: (near) => near.filter(isEnemyTank),
    burnPlayer: (amount, reason) => ctx.damage(amount, reason, BURNT),
    burnTank: (tank, amount) => tank.damage?.(amount, BURNT),
  });
}

/** One step of a rocket's exhaust. */
export function createFlare({ ctx }: Pick<GlobeHost, 'ctx'>, puffs: GlobePuffs): WorldCombatCallbacks['flare'] {
  const { puffsPerSecond, reach, damagePerSecond } = EXHAUST;
  return (position, dt, clock) => {
    if (beats(clock, dt, puffsPerSecond)) puffs.exhaust(position);
    if (!ctx.player.alive || ctx.player.pos.distanceTo(position) > reach) return;
    ctx.damage(dt * damagePerSecond * ctx.spec.fire, 'СТАРТОВАЯ СТРУЯ', BURNT);
  };
}
