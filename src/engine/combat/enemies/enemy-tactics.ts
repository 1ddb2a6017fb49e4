import { Vector3 } from 'three';
import { flatLength } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import {
  brakingWay,
  ENEMY_SIGHT,
  GUARD_LEASH,
  LONGEST_SHOT,
  noteSighting,
  PATROL,
  rememberPlayer,
  timeToNextLook,
  wayToFlank,
  wayToKeep,
} from './enemy-crew';
import type { EnemyTank } from './enemy-tank';
import { canSetOut, isDrivableWay } from './ground-movement';

const eye = new Vector3();
const target = new Vector3();
const place = new Vector3();
const start = new Vector3();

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

/**
 * Somewhere near its site, near where it last knew the player, or near by; where it can drive if that can be. A tank that
 * got stuck asks for places round itself: those round the player all lie behind the same obstacle.
 */
export function findWaypoint(tank: EnemyTank, out: Vector3, centre: Point3 = patrolCentre(tank)): Vector3 {
  const { world, pos } = tank;
  const { random, ground } = world.battle;
  let isFound = false;
  for (let attempt = 0; attempt < 3 * PATROL.tries; attempt++) {
    // With a river between it and all those places, any way along the bank is better than none, be it a short one.
    const { x, z } = attempt < PATROL.tries ? centre : pos;
    const isShort = attempt >= 2 * PATROL.tries;
    const bearing = random.range(0, 2 * Math.PI);
    const distance = isShort
      ? random.range(PATROL.reached, PATROL.nearest)
      : random.range(PATROL.nearest, PATROL.farthest);
    place.set(x + Math.sin(bearing) * distance, 0, z + Math.cos(bearing) * distance);
    if (!ground.insideDrivableArea(place.x, place.z)) continue;
    if (!isFound) out.copy(place);
    isFound = true;
    if (canReach(tank, place)) return out.copy(place);
  }
  return isFound ? out : out.set(centre.x, 0, centre.z);
}

/** Whoever of a wave has strayed beyond the reach of any gun comes back: it would wait for him while nothing happens. */
function patrolCentre({ guard, lkp, lkpT, pos, world }: EnemyTank): Point3 {
  if (guard) return guard.position;
  if (lkpT > 0) return lkp;
  const player = world.battle.player.pos;
  return pos.distanceTo(player) > LONGEST_SHOT ? player : pos;
}

/** Its driver must also be able to set out: he looks at the first few metres more closely. */
function canReach(tank: EnemyTank, to: Vector3): boolean {
  const { battle } = tank.world;
  const { pos } = tank;
  if (!isDrivableWay(battle, pos, to)) return false;
  const { x, z } = start.copy(to).sub(pos).setY(0).normalize();
  return canSetOut(battle, tank, x, z) && isDrivableWay(battle, pos, start.multiplyScalar(brakingWay(tank)).add(pos));
}
