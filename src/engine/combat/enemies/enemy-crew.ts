import type { Vector3 } from 'three';
import type { GameRandom } from '../../../math/random-streams';
import { clamp } from '../../../math/scalars';
import type { Sounds } from '../../contracts/sounds';
import type { TankHitInput, TankHitResult } from '../../contracts/tank-hit';
import { resolveTankHit } from '../damage/tank-hit-model';
import type { HostileTank } from './hostile-tank';

type Dice = Pick<GameRandom, 'range'>;

/** Of the box that stands for the hull, and from the ground up to its middle; m. */
export const ENEMY_BODY = { size: { x: 3.9, y: 1.3, z: 6.1 }, height: 1.8 } as const;
/** From the ground to the commander's eye, to what he looks for, and to what the gunner aims at; m. */
export const ENEMY_SIGHT = { eye: 2.9, seen: 1.7, aimed: 1.5 } as const;
/** Muzzle speed in m/s; recoil in m; the turret's turn in rad/s, and the share of the gun's way made in a second. */
export const ENEMY_GUN = { speed: 60, recoil: 1.2, turn: 1.1, raise: 2.5 } as const;
/** A guard stands still while the player is farther from its site, plans within its reach, and turns round; m. */
export const GUARD_LEASH = { sleeps: 280, reach: 110, turnsAt: 105 } as const;
/** A patrol's next place is so far off and is reached from so near, m; it is given up after so many seconds. */
export const PATROL = { tries: 26, nearest: 35, farthest: 105, reached: 14, longest: 16 } as const;

/** m, and so many more for each m/s. */
const BRAKING = { room: 5, perSpeed: 0.9 };
/** Seconds for which a tank goes by what it has seen. */
const MEMORY = 7;
/** How far it lets the player come or go before it moves, m. */
const PATIENCE = 28;
const MOST_SUPPRESSION = 3;
export const LONGEST_SHOT = 210; // m
/** The gun counts as pointing at its target from here on, rad. */
const ON_TARGET = 0.09;
/** Slower while the hull still points elsewhere, rad. */
const SHARP_TURN = 0.5;
const WHEEL_REST = 0.8; // m

/** Seconds until the commander looks again. */
export function timeToNextLook(random: Dice): number {
  return random.range(0.18, 0.32);
}

/** Who has just come into sight is not fired at at once. */
export function noteSighting(tank: HostileTank, sees: boolean, random: Dice): void {
  if (sees && !tank.see) {
    const delay = random.range(0.9, 1.5) * (tank.arc.pattern.tactic === 'ambush' ? 0.5 : 1);
    tank.acq = Math.max(tank.acq, delay);
  }
  tank.see = sees;
}

export function rememberPlayer(tank: HostileTank, player: Vector3, dt: number): void {
  if (tank.see) {
    tank.lkp.copy(player);
    tank.lkpT = MEMORY;
    tank.everSaw = true;
  } else tank.lkpT = Math.max(0, tank.lkpT - dt);
}

export function calmDown(tank: HostileTank, dt: number): void {
  tank.acq = Math.max(0, tank.acq - dt);
  tank.supp = Math.max(0, tank.supp - dt);
}

/** Metres towards a player who is so far away; negative when he is too near. */
export function wayToKeep({ see, keep }: HostileTank, away: number): number {
  return see && Math.abs(away - keep) < PATIENCE ? 0 : away - keep;
}

/** Metres to the side, along up × the way to the player. */
export function wayToFlank({ see, arc, skin, age, pos }: HostileTank, away: number): number {
  const { tactic } = arc.pattern;
  if (!see || (tactic !== 'flank' && tactic !== 'rush')) return 0;
  const side = skin === 'parrot' ? Math.sin(3 * age) : Math.sin(0.07 * pos.x + 0.03 * pos.z) >= 0 ? 1 : -1;
  return Math.min(28, 0.22 * away) * side;
}

/** How far ahead a driver looks for what he won't drive into, m. */
export function brakingWay({ sp }: HostileTank): number {
  return BRAKING.room + BRAKING.perSpeed * Math.abs(sp);
}

/** The speed that a driver wants with the hull so many rad off his way, m/s. */
export function speedInTurn({ arc }: HostileTank, off: number): number {
  return Math.abs(off) < SHARP_TURN ? arc.sp : 0.3 * arc.sp;
}

/** With the player so many metres away, and the turret so many rad off him. */
export function isReadyToFire({ cool, see, acq }: HostileTank, away: number, off: number): boolean {
  return cool <= 0 && see && acq <= 0 && away < LONGEST_SHOT && Math.abs(off) < ON_TARGET;
}

export function reloadTime({ arc }: HostileTank, away: number, random: Dice): number {
  return random.range(arc.rl[0], arc.rl[1]) + 0.006 * away;
}

/** Under fire and with mud on the tracks nobody aims well. */
export function gunSpread({ arc, supp, soil }: HostileTank): number {
  return arc.sprd * (1 + 0.9 * supp + 0.08 * soil.mud);
}

/** Heard by a player so many metres away. */
export function soundEnemyGun(sound: Pick<Sounds, 'n' | 'att'>, away: number): void {
  sound.n(0.3, 1800, 300, 0.25 * sound.att(away));
}

export function takeHit(tank: HostileTank, amount: number, hit: TankHitInput): TankHitResult {
  const result = resolveTankHit(tank, { ...hit, damage: amount });
  if (result.duplicate) return result;
  tank.hp = Math.max(0, tank.hp - result.damage);
  result.destroyed = tank.hp <= 0;
  if (tank.combat.lastHit) tank.combat.lastHit.destroyed = result.destroyed;
  tank.supp = Math.min(MOST_SUPPRESSION, tank.supp + 1.6);
  tank.acq = Math.max(tank.acq, 0.8);
  return result;
}

/** Points and text: more for a tank that never saw who killed it. */
export function killReward({ arc: { n, pts }, everSaw }: HostileTank): [number, string] {
  return everSaw ? [pts, `${n} УНИЧТОЖЕН`] : [Math.round(1.7 * pts), `${n} · ИЗ ЗАСАДЫ ×1.7`];
}

export function rollWheels(tank: HostileTank, dt: number): void {
  const { wheels } = tank.t;
  tank.wheelPhase += tank.sp * dt * 0.72;
  const play = 0.055 * clamp(tank.sp / 8, 0, 1);
  for (let index = 0; index < wheels.length; index++) {
    const wheel = wheels[index]!;
    wheel.rotation.x = tank.wheelPhase;
    wheel.position.y = (wheel.userData.restY ?? WHEEL_REST) + Math.sin(tank.wheelPhase + 1.7 * index) * play;
  }
}
