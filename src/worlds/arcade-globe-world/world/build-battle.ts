import { GlobeCombatRuntime } from '../battle/combat-runtime';
import { GlobeProjectileRuntime } from '../rounds/projectile-runtime';
import { bareBattle } from './bare-battle';
import type { GlobeBattle, GlobeHost } from './collaborators';

/** Explosions first, then rounds, then all that stands on the globe, and last the way out of the start. */
export function buildBattle(host: GlobeHost): GlobeBattle {
  const combatRuntime = new GlobeCombatRuntime(host);
  const weapons = new GlobeProjectileRuntime(host, combatRuntime);
  return { combatRuntime, weapons, content: bareBattle(host).content };
}
