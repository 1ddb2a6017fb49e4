/** What a tank that has stopped at a site's receptor can do there. */

import type { PlayerRecord } from '../../../../engine/contracts/player-record';
import { modulesDamaged, repairModules } from '../../../../engine/library';
import { WHOLE_DNA } from '../../../cell-encounters';
import type { ActivitySite } from './activity-site';
import type { FrontierWorld } from './frontier-activities';

export interface ReceptorOutcome {
  readonly ok: boolean;
  readonly message: string;
  readonly hp?: number;
  readonly dna?: number;
  readonly modules?: boolean;
  readonly harvested?: number;
  readonly energy?: number;
}

/** m, and m/s. */
export const RECEPTOR = { reach: 12, fastest: 2.5 };
/** ATP, and what it buys at most. */
export const REPAIR = { cost: 2, hull: 24, dna: 8 };

export function refusal(message: string): ReceptorOutcome {
  return { ok: false, message };
}

export function isDamaged(player: PlayerRecord): boolean {
  return player.hp < player.hpMax || modulesDamaged(player);
}

export function needsRepair(site: ActivitySite, player: PlayerRecord): boolean {
  return isDamaged(player) || site.dna < WHOLE_DNA;
}

export function repairAt(site: ActivitySite, world: FrontierWorld): ReceptorOutcome {
  const { player, metabolism } = world;
  const { cost } = REPAIR;
  if (metabolism.energy < cost) return refusal('ДЛЯ РЕМОНТА НУЖНО 2 ATP.');
  if (!needsRepair(site, player)) return refusal('РЕМОНТ НЕ НУЖЕН.');
  const hp = Math.max(0, Math.min(REPAIR.hull, player.hpMax - player.hp));
  const dna = Math.min(REPAIR.dna, WHOLE_DNA - site.dna);
  const modules = modulesDamaged(player);
  metabolism.energy -= cost;
  player.hp += hp;
  repairModules(player);
  site.dna += dna;
  world.event({ type: 'activity-repair', siteId: site.id, regionId: site.regionId, hp, dna, cost });
  const besides = (modules ? ' · УЗЛЫ ТАНКА' : '') + (dna > 0 ? ` · ДНК +${Math.round(dna)}%` : '');
  return { ok: true, hp, dna, modules, message: `ВОССТАНОВЛЕНО +${Math.round(hp)} КОРПУСА${besides}.` };
}

export function harvestAt(site: ActivitySite, world: FrontierWorld): ReceptorOutcome {
  const { metabolism } = world;
  if (!site.cleared) return refusal('СНАЧАЛА ОСВОБОДИ УЧАСТОК.');
  if (site.reserve <= 0) return refusal('ЗАПАС УЖЕ СОБРАН.');
  if (metabolism.energy >= metabolism.capacity) return refusal('ATP ПОЛОН.');
  const amount = Math.min(site.reserve, metabolism.capacity - metabolism.energy);
  site.reserve -= amount;
  site.claims++;
  metabolism.energy += amount;
  world.event({ type: 'activity-harvest', siteId: site.id, regionId: site.regionId, amount, reserve: site.reserve });
  return { ok: true, harvested: amount, energy: metabolism.energy, message: `ПОЛУЧЕНО ${amount} ATP.` };
}
