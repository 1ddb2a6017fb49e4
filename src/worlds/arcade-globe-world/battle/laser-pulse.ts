import { Vector3 } from 'three';
import { isEnemyTank, type LaserPulse } from '../../../engine/library';
import type { GlobeHost } from '../world/collaborators';
import type { WorldCombatCallbacks } from './combat-callbacks';

/** Its velocity tells how hard armour takes the beam, m/s. */
const BEAM = { id: 'nuclear-laser', velocity: 900, color: 0xff2244, crater: 0.6 };
/** The beam ends on its target's very face: the test looks so far behind it, m. */
const OVERSHOOT = 0.02;
const POWER = 1.4;
const SHAKE = 0.8;

/** The direct hit and the explosion at the end of the beam. */
export function fireNuclearPulse(
  host: Pick<GlobeHost, 'ctx' | 'player' | 'shot' | 'shake'>,
  { contact, explode }: Pick<WorldCombatCallbacks, 'contact' | 'explode'>,
  { id, origin, position, direction: way, damage, radius }: LaserPulse,
): true {
  const { ctx, player } = host;
  const point = new Vector3(...position);
  const direction = new Vector3(...way);
  const met = contact(new Vector3(...origin), point.clone().addScaledVector(direction, OVERSHOOT), {
    ignoreEntity: player,
  });
  const struck = met?.entity;
  const tank = isEnemyTank(struck) ? struck : undefined;
  if (tank) {
    const hit = { source: 'direct', hitId: id, ammo: BEAM, normal: met?.normal, direction, point };
    ctx.hitReport.tank(tank.damage?.(damage, hit));
  }
  explode(point, radius, damage, POWER, { ...BEAM, combatDirect: tank, direct: struck, blastId: `${id}-blast` });
  host.shot();
  if (struck) ctx.hit();
  ctx.nuclearSound(point);
  host.shake(SHAKE);
  return true;
}
