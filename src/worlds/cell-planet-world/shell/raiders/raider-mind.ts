/** What a raider does with one step, once it is near enough to be awake. */

import { Vector3 } from 'three';
import { toTriple } from '../../../../math/vectors';
import { levelHeading } from '../../surface/arcs';
import type { InfectedRaider } from './infected-raider';
import { ALIGNED, RAIDER_RANGES, RAIDER_SPEEDS, RAIDER_TIMES } from './raider-figures';

const up = new Vector3();
const goal = new Vector3();
const eye = new Vector3();

/** `distance` is the player's, m. */
export function think(raider: InfectedRaider, distance: number, dt: number): void {
  lookOut(raider, distance, dt);
  switch (raider.phase) {
    case 'aim':
      aim(raider, dt);
      break;
    case 'evade':
      evade(raider, dt);
      break;
    case 'stagger':
      if (raider.phaseTime >= RAIDER_TIMES.stagger) raider.transition('recover');
      break;
    case 'recover':
      if (raider.cooldown === 0) raider.transition('patrol');
      break;
    default:
      if (raider.alerted && distance < RAIDER_RANGES.pursue) pursue(raider, distance, dt);
      else patrol(raider, distance, dt);
  }
}

/** A look is dear. One that has not seen the player for long forgets him, and drives home. */
function lookOut(raider: InfectedRaider, distance: number, dt: number): void {
  raider.unseenFor += dt;
  raider.nextLook -= dt;
  if (raider.nextLook <= 0) {
    raider.nextLook = RAIDER_TIMES.look;
    if (seesPlayer(raider, distance)) {
      raider.unseenFor = 0;
      if (!raider.alerted) raider.emit('raider-alert', { distance });
      raider.alerted = true;
    }
  }
  if (distance > RAIDER_RANGES.forget || raider.unseenFor > RAIDER_TIMES.forget) raider.alerted = false;
}

function seesPlayer(raider: InfectedRaider, distance: number): boolean {
  const { manager } = raider;
  return distance < RAIDER_RANGES.sight && manager.lineOfSight(raider.aimPoint(eye), manager.playerAim());
}

function goTo({ way, factors }: InfectedRaider, goal: Vector3, speed: number, dt: number): boolean {
  return way.goTo(goal, speed * factors.drive, RAIDER_SPEEDS.hullTurn * factors.turn, dt);
}

function aim(raider: InfectedRaider, dt: number): void {
  const { gun, manager } = raider;
  gun.lay(RAIDER_SPEEDS.gunTurn * raider.factors.turret * dt);
  if (raider.phaseTime < RAIDER_TIMES.aim || !gun.aligned) return;
  if (gun.lockedTarget && manager.outsideSafeStart() && manager.lineOfSight(gun.muzzle, gun.lockedTarget)) {
    manager.shells.fire(raider);
    raider.attacks++;
  }
  raider.cooldown = RAIDER_TIMES.reload;
  raider.transition('evade');
}

/** Aside, out of the line of an answer. Turning away takes time, so it counts the way and not the seconds. */
function evade(raider: InfectedRaider, dt: number): void {
  const { manager, pos, chassis, factors } = raider;
  manager.world.physics.normalTerrain(chassis.walker.n, up);
  levelHeading(goal.subVectors(manager.playerPosition, pos), up, goal);
  goal
    .crossVectors(up, goal)
    .multiplyScalar(raider.evadeSide * RAIDER_RANGES.sideStep)
    .add(pos);
  const isAligned = chassis.walker.turnTo(goal.normalize(), dt, RAIDER_SPEEDS.hullTurn * factors.turn) < ALIGNED.evade;
  const isBarred = !chassis.drive(isAligned ? RAIDER_SPEEDS.evade * factors.drive : 0, dt);
  if (isAligned && !isBarred) raider.evaded += chassis.speed * dt;
  if (!isBarred && raider.evaded < RAIDER_RANGES.evade && raider.phaseTime < RAIDER_TIMES.evade) return;
  if (isBarred) raider.evadeSide = -raider.evadeSide;
  raider.transition('recover');
}

function pursue(raider: InfectedRaider, distance: number, dt: number): void {
  const { manager, gun, chassis, factors } = raider;
  raider.phase = 'pursue';
  goal.copy(manager.playerPosition).normalize();
  raider.isLeaving = distance < (raider.isLeaving ? RAIDER_RANGES.leaves.to : RAIDER_RANGES.leaves.from);
  if (raider.isLeaving) {
    levelHeading(up.subVectors(raider.pos, manager.playerPosition), chassis.walker.n, up);
    goal.copy(raider.pos).addScaledVector(up, RAIDER_RANGES.leaves.to).normalize();
    goTo(raider, goal, RAIDER_SPEEDS.pursue, dt);
    return;
  }
  if (raider.unseenFor > RAIDER_TIMES.look) {
    goTo(raider, goal, RAIDER_SPEEDS.pursue, dt);
    return;
  }
  const facesPlayer = chassis.walker.turnTo(goal, dt, RAIDER_SPEEDS.hullTurn * factors.turn) < ALIGNED.drive;
  chassis.drive(facesPlayer && distance > RAIDER_RANGES.standOff ? RAIDER_SPEEDS.pursue * factors.drive : 0, dt);
  const isInRange = distance > RAIDER_RANGES.lockFrom && distance < RAIDER_RANGES.lockTo;
  const isReady = facesPlayer && isInRange && raider.cooldown === 0;
  if (!isReady || !manager.outsideSafeStart() || !seesPlayer(raider, distance)) return;
  const target = manager.playerAim();
  raider.transition('aim');
  gun.lock(target);
  raider.emit('raider-warning', {
    duration: RAIDER_TIMES.aim,
    target: toTriple(target),
    position: toTriple(raider.pos),
  });
}

function patrol(raider: InfectedRaider, distance: number, dt: number): void {
  raider.phase = 'patrol';
  if (distance > RAIDER_RANGES.patrol) return;
  const { way, route, chassis } = raider;
  const waypoint = route[raider.patrolIndex]!;
  const canGetThere = goTo(raider, waypoint, RAIDER_SPEEDS.patrol, dt);
  if (canGetThere && chassis.walker.arcTo(waypoint) >= RAIDER_RANGES.waypoint) return;
  raider.patrolIndex = (raider.patrolIndex + 1) % route.length;
  way.setOut();
}
