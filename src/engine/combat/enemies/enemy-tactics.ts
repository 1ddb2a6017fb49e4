import { Vector3 } from 'three';
import type { EnemyTank } from './enemy-tank';
import { isDrivableWay } from './ground-movement';

/** Seconds for which a tank goes by what it has seen. */
const MEMORY = 7;
/** From the ground to the commander's eye, and to what he looks for, m. */
const EYE_HEIGHT = 2.9;
const TARGET_HEIGHT = 1.7;
/** How far it lets the player come or go before it moves, m. */
const PATIENCE = 28;
const REACHED = 14; // m
const LONGEST_WAY = 16; // s
/** How far a guard may plan to go from its site, and where it turns round, m. */
const GUARD_REACH = 110;
const GUARD_RETURN = 105;

const eye = new Vector3();
const target = new Vector3();
const place = new Vector3();

/** A few times a second; in between it goes by what it saw last. */
export function lookForPlayer(tank: EnemyTank, dt: number): void {
  const { battle, lineOfSight } = tank.world;
  const { player, random } = battle;
  tank.pT -= dt;
  if (tank.pT <= 0) {
    tank.pT = random.range(0.18, 0.32);
    eye.copy(tank.pos).y += EYE_HEIGHT;
    target.copy(player.pos).y += TARGET_HEIGHT;
    const sawBefore = tank.see;
    tank.see = player.alive && (!tank.guard || battle.hostile()) && lineOfSight(eye, target);
    if (tank.see && !sawBefore) {
      const delay = random.range(0.9, 1.5) * (tank.arc.pattern.tactic === 'ambush' ? 0.5 : 1);
      tank.acq = Math.max(tank.acq, delay);
    }
  }
  if (tank.see) {
    tank.lkp.copy(player.pos);
    tank.lkpT = MEMORY;
    tank.everSaw = true;
  } else tank.lkpT = Math.max(0, tank.lkpT - dt);
}

/** Towards the player, away from him or round him while it knows of him; else on patrol. */
export function chooseWaypoint(tank: EnemyTank): void {
  const { pos, wp, guard } = tank;
  if (tank.lkpT > 0 && tank.detour === 0) {
    approach(tank);
    tank.wpT = 0;
  } else if (Math.hypot(wp.x - pos.x, wp.z - pos.z) < REACHED || tank.wpT > LONGEST_WAY) {
    findWaypoint(tank, wp);
    tank.wpT = 0;
  }
  if (!guard) return;
  const { x, z } = guard.position;
  const away = Math.hypot(wp.x - x, wp.z - z);
  if (away <= GUARD_REACH) return;
  wp.x = x + ((wp.x - x) * GUARD_RETURN) / away;
  wp.z = z + ((wp.z - z) * GUARD_RETURN) / away;
}

function approach({ pos, wp, lkp, keep, see, arc, skin, age }: EnemyTank): void {
  const dx = lkp.x - pos.x;
  const dz = lkp.z - pos.z;
  const away = Math.hypot(dx, dz);
  const unit = 1 / Math.max(1, away);
  const way = see && Math.abs(away - keep) < PATIENCE ? 0 : away - keep;
  wp.set(pos.x + dx * way * unit, pos.y, pos.z + dz * way * unit);
  const { tactic } = arc.pattern;
  if (!see || (tactic !== 'flank' && tactic !== 'rush')) return;
  const side = skin === 'parrot' ? Math.sin(3 * age) : Math.sin(0.07 * pos.x + 0.03 * pos.z) >= 0 ? 1 : -1;
  const aside = Math.min(28, 0.22 * away) * side;
  wp.x += dz * unit * aside;
  wp.z -= dx * unit * aside;
}

/** Somewhere near its site, near where it last knew the player, or near by; where it can drive if that can be. */
export function findWaypoint({ world, guard, lkp, lkpT, pos }: EnemyTank, out: Vector3): Vector3 {
  const { battle } = world;
  const { random, ground } = battle;
  let isFound = false;
  const { x, z } = guard?.position ?? (lkpT > 0 ? lkp : pos);
  for (let attempt = 0; attempt < 26; attempt++) {
    const bearing = random.range(0, 2 * Math.PI);
    const distance = random.range(35, 105);
    place.set(x + Math.sin(bearing) * distance, 0, z + Math.cos(bearing) * distance);
    if (!ground.insideDrivableArea(place.x, place.z)) continue;
    if (!isFound) out.copy(place);
    isFound = true;
    if (isDrivableWay(battle, pos, place)) return out.copy(place);
  }
  return isFound ? out : out.set(x, 0, z);
}
