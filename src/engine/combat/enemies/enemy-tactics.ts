import { Vector3 } from 'three';
import { flatLength } from '../../../math/scalars';
import {
  ENEMY_SIGHT,
  GUARD_LEASH,
  noteSighting,
  PATROL,
  rememberPlayer,
  timeToNextLook,
  wayToFlank,
  wayToKeep,
} from './enemy-crew';
import type { EnemyTank } from './enemy-tank';
import { isDrivableWay } from './ground-movement';

const eye = new Vector3();
const target = new Vector3();
const place = new Vector3();

/** A few times a second; in between it goes by what it saw last. */
export function lookForPlayer(tank: EnemyTank, dt: number): void {
  const { battle, lineOfSight } = tank.world;
  const { player, random } = battle;
  tank.pT -= dt;
  if (tank.pT <= 0) {
    tank.pT = timeToNextLook(random);
    eye.copy(tank.pos).y += ENEMY_SIGHT.eye;
    target.copy(player.pos).y += ENEMY_SIGHT.seen;
    noteSighting(tank, player.alive && (!tank.guard || battle.hostile()) && lineOfSight(eye, target), random);
  }
  rememberPlayer(tank, player.pos, dt);
}

/** Towards the player, away from him or round him while it knows of him; else on patrol. */
export function chooseWaypoint(tank: EnemyTank): void {
  const { pos, wp, guard } = tank;
  if (tank.lkpT > 0 && tank.detour === 0) {
    approach(tank);
    tank.wpT = 0;
  } else if (flatLength(wp.x - pos.x, wp.z - pos.z) < PATROL.reached || tank.wpT > PATROL.longest) {
    findWaypoint(tank, wp);
    tank.wpT = 0;
  }
  if (!guard) return;
  const { x, z } = guard.position;
  const away = Math.hypot(wp.x - x, wp.z - z);
  if (away <= GUARD_LEASH.reach) return;
  wp.x = x + ((wp.x - x) * GUARD_LEASH.turnsAt) / away;
  wp.z = z + ((wp.z - z) * GUARD_LEASH.turnsAt) / away;
}

function approach(tank: EnemyTank): void {
  const { pos, wp, lkp } = tank;
  const dx = lkp.x - pos.x;
  const dz = lkp.z - pos.z;
  const away = Math.hypot(dx, dz);
  const unit = 1 / Math.max(1, away);
  const way = wayToKeep(tank, away);
  wp.set(pos.x + dx * way * unit, pos.y, pos.z + dz * way * unit);
  const aside = wayToFlank(tank, away);
  wp.x += dz * unit * aside;
  wp.z -= dx * unit * aside;
}

/** Somewhere near its site, near where it last knew the player, or near by; where it can drive if that can be. */
export function findWaypoint({ world, guard, lkp, lkpT, pos }: EnemyTank, out: Vector3): Vector3 {
  const { battle } = world;
  const { random, ground } = battle;
  let isFound = false;
  const centre = guard?.position ?? (lkpT > 0 ? lkp : pos);
  for (let attempt = 0; attempt < 2 * PATROL.tries; attempt++) {
    // With a river between it and all those places, any way along the bank is better than none.
    const { x, z } = attempt < PATROL.tries ? centre : pos;
    const bearing = random.range(0, 2 * Math.PI);
    const distance = random.range(PATROL.nearest, PATROL.farthest);
    place.set(x + Math.sin(bearing) * distance, 0, z + Math.cos(bearing) * distance);
    if (!ground.insideDrivableArea(place.x, place.z)) continue;
    if (!isFound) out.copy(place);
    isFound = true;
    if (isDrivableWay(battle, pos, place)) return out.copy(place);
  }
  return isFound ? out : out.set(centre.x, 0, centre.z);
}
