import { chooseSourceEntry } from '../content/entry-corridor';
import { SourceGlobeContent } from '../content/source-globe-content';
import { GlobeProjectileRuntime } from '../rounds/projectile-runtime';
import type { GlobeBattle, GlobeHost } from '../world/collaborators';
import { GlobeCombatRuntime } from './combat-runtime';

/** Explosions first, then rounds, then all that stands on the globe, and last the way out of the start. */
export function buildBattle(host: GlobeHost): GlobeBattle {
  const combatRuntime = new GlobeCombatRuntime(host);
  const weapons = new GlobeProjectileRuntime(host, combatRuntime);
  const content = new SourceGlobeContent(host, combatRuntime);
  combatRuntime.populate(content);
  const { canOccupy } = content.ctx;
  const entry = chooseSourceEntry({ surface: host.surface, canOccupy, entity: { body: host.physics.tank } });
  return { combatRuntime, weapons, content, entry };
}
