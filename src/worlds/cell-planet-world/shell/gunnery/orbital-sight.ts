import { Vector3 } from 'three';
import { AmmoTable } from '../../../../catalogues/ammunition';
import type { AmmoId } from '../../../../catalogues/ids';
import { muzzleSpeed } from '../../../../catalogues/round-spec';
import type { ShotLaunch } from '../../../../engine/contracts/sub-world';
import { levelled } from '../../../../math/attitude';
import { clamp } from '../../../../math/scalars';
import { centralGravityStep, orbitalElements, type PlanetGun, ROUND_RADIUS } from '../../../planet-trajectory';
import type { PlanetTargets } from '../combat/targets';
import type { LivingPlanet } from '../living-planet';

interface SightWorld extends LivingPlanet {
  readonly targetSearch: PlanetTargets;
}

const MESSAGES = {
  held: 'СНАЧАЛА ПОПАДИ В ЯДРО МАКРОФАГА.',
  moving: 'ОСТАНОВИСЬ ДЛЯ ТОЧНОГО КАСАТЕЛЬНОГО ВЫСТРЕЛА.',
  low: 'ИЗ ЯМЫ КАСАТЕЛЬНЫЙ ВЫСТРЕЛ УПРЁТСЯ В СКЛОН. ВЫЕДЬ НА МЕМБРАНУ.',
  set: 'КАСАТЕЛЬНЫЙ ПРИЦЕЛ ВЫСТАВЛЕН. ПЛОСКОСТЬ ОБХОДИТ ГОРЫ. C — ОБЗОР.',
};

/** What a shell may meet on its way round. */
type Bar = 'ground' | 'thing' | 'current';

const REFUSALS: Readonly<Record<Bar, string>> = {
  ground: 'ГОРЫ ПЕРЕКРЫВАЮТ НИЗКУЮ ОРБИТУ. ПОПРОБУЙ С ГРЕБНЯ ИЛИ ДРУГОГО МЕСТА.',
  thing: 'ВОКРУГ СЛИШКОМ ТЕСНО ДЛЯ НИЗКОЙ ОРБИТЫ. ВЫЕДЬ НА ОТКРЫТОЕ МЕСТО.',
  current: 'ТЕЧЕНИЕ СНЕСЁТ СНАРЯД С НИЗКОЙ ОРБИТЫ. ВЫЕДЬ ИЗ ПОТОКА.',
};

/** The planes that are tried for a circle, from the turret's heading, rad. */
const YAW_OFFSETS = [0, 0.35, -0.35, 0.7, -0.7, 1.05, -1.05, Math.PI / 2, -Math.PI / 2, Math.PI];
const TURN = Math.PI / 18;
/**
 * In the order of trial, with the speed as a share of the circular one. A circle keeps the muzzle's height all round,
 * and mostly meets a hill or a tree somewhere; a faster shell is lowest at the muzzle, and flies over them.
 */
const TRIALS = [
  ...YAW_OFFSETS.map((offset) => ({ offset, speed: 1 })),
  ...[1.1, 1.2].flatMap((speed) =>
    Array.from({ length: 36 }, (_, turn) => ({ offset: TURN * (turn % 2 ? (turn + 1) / 2 : -turn / 2), speed })),
  ),
];
const LEVELLINGS = 5;
const POWER = { least: 0.25, most: 1 };
/** m/s */
const MOVING = 0.35;
/** Of the muzzle above the base radius, m. */
const LOWEST = 0.2;
/** Above the base radius: over most hills, and low enough to pass things; m. */
const REHEARSAL_HEIGHT = 25;
const TRIAL = { step: 0.2 /* s */, parts: 8, periods: 1.02, nearSteps: 10 };

const level = new Vector3();
const up = new Vector3();
const shell = new Vector3();
const velocity = new Vector3();
const previous = new Vector3();

/** Lays the gun level with the horizon for an orbit in the first free plane. A refusal leaves aim, charge and round as they were. */
export function setOrbitalSight(
  world: SightWorld,
  gun: PlanetGun,
  isHeld: boolean,
): { isSet: boolean; message: string } {
  const { ctx, physics } = world;
  const { player } = ctx;
  if (isHeld) return { isSet: false, message: MESSAGES.held };
  if (Math.abs(player.sp) > MOVING) return { isSet: false, message: MESSAGES.moving };
  const muzzleRadius = gun.peek().origin.length();
  if (muzzleRadius < physics.radius + LOWEST) return { isSet: false, message: MESSAGES.low };

  const { ty, elev, power } = player;
  const ammo = ctx.ammo();
  // Round a small planet even the slowest dart is too fast to come back.
  const dartPower = powerFor('dart', Math.sqrt(physics.mu / muzzleRadius));
  ctx.selectAmmo(dartPower >= POWER.least && dartPower <= POWER.most ? 'dart' : 'ap');
  const bars: Record<Bar, number> = { ground: 0, thing: 0, current: 0 };
  for (const { offset, speed } of TRIALS) {
    player.ty = ty + offset;
    layTangent(world, gun, speed);
    const bar = barOf(world, gun.peek());
    if (bar) {
      bars[bar]++;
      continue;
    }
    ctx.setPower(player.power);
    return { isSet: true, message: MESSAGES.set };
  }
  Object.assign(player, { ty, elev, power });
  ctx.selectAmmo(ammo);
  gun.aimGun();
  const worst = (['ground', 'thing', 'current'] as const).reduce((a, b) => (bars[b] > bars[a] ? b : a));
  return { isSet: false, message: REFUSALS[worst] };
}

/** For the loading screen: tries the planes from high above the tank, so that the first O finds its code compiled. */
export function rehearseOrbits(world: SightWorld): void {
  const { mu, radius } = world.physics;
  const frame = world.tank.frame();
  const origin = frame.up.clone().setLength(radius + REHEARSAL_HEIGHT);
  const along = frame.forward.clone().setLength(Math.sqrt(mu / origin.length()));
  for (const offset of YAW_OFFSETS) {
    barOf(world, { origin, velocity: along.clone().applyAxisAngle(frame.up, offset) });
  }
}

/** The muzzle speed rises evenly with the charge. */
function powerFor(ammo: AmmoId, speed: number): number {
  const type = AmmoTable[ammo];
  const slowest = muzzleSpeed(type, 0);
  return (speed - slowest) / (muzzleSpeed(type, 1) - slowest);
}

/** The horizon at the muzzle is not the one at the hull, and the muzzle moves while the gun is laid. */
function layTangent({ ctx, physics, tank }: SightWorld, gun: PlanetGun, speed: number): void {
  const { player } = ctx;
  const frame = tank.frame();
  player.elev = 0;
  for (let pass = 0; pass < LEVELLINGS; pass++) {
    const { origin, direction } = gun.peek();
    levelled(level.copy(direction), up.copy(origin).normalize()).normalize();
    player.elev = Math.asin(clamp(level.dot(frame.up), -1, 1));
    player.ty = Math.atan2(level.dot(frame.right), level.dot(frame.forward));
  }
  const { origin, direction } = gun.peek();
  velocity
    .copy(direction)
    .setLength(speed * Math.sqrt(physics.mu / origin.length()))
    .sub(physics.tank.velocity);
  player.power = clamp(Math.round(1000 * powerFor(ctx.ammo(), velocity.length())) / 1000, POWER.least, POWER.most);
}

/** What bars the way round, or null. */
function barOf(world: SightWorld, launch: Pick<ShotLaunch, 'origin' | 'velocity'>): Bar | null {
  const { mu, center } = world.physics;
  const { period } = orbitalElements(launch.origin, launch.velocity, mu, center);
  if (period === null) return 'ground';
  const steps = Math.ceil((TRIAL.periods * period) / TRIAL.step);
  // Most ways are barred near the tank: on the way out, or on the way home, which is flown backwards to see it as soon.
  return (
    barOn(world, launch, -1, TRIAL.nearSteps) ??
    barOn(world, launch, 1, TRIAL.nearSteps) ??
    barOn(world, launch, 1, steps)
  );
}

/** The currents are dear to ask, so they are asked last. */
function barOn(world: SightWorld, launch: Pick<ShotLaunch, 'origin' | 'velocity'>, sense: 1 | -1, steps: number) {
  return solidOn(world, launch, sense, steps) ?? currentOn(world, launch, sense, steps);
}

function solidOn(
  { physics, targetSearch }: SightWorld,
  launch: Pick<ShotLaunch, 'origin' | 'velocity'>,
  sense: 1 | -1,
  steps: number,
): Bar | null {
  shell.copy(launch.origin);
  velocity.copy(launch.velocity).multiplyScalar(sense);
  for (let step = 0; step < steps; step++) {
    previous.copy(shell);
    for (let part = 0; part < TRIAL.parts; part++)
      centralGravityStep(shell, velocity, TRIAL.step / TRIAL.parts, physics.mu, physics.center);
    if (physics.groundContact(previous, shell, ROUND_RADIUS)) return 'ground';
    if (targetSearch.contact(previous, shell)) return 'thing';
  }
  return null;
}

function currentOn(
  { physics }: SightWorld,
  launch: Pick<ShotLaunch, 'origin' | 'velocity'>,
  sense: 1 | -1,
  steps: number,
): Bar | null {
  const flight = { time: 0, trace: { environmentSamples: 0 } };
  shell.copy(launch.origin);
  velocity.copy(launch.velocity).multiplyScalar(sense);
  for (let step = 0; step < steps; step++) {
    flight.time = physics.elapsed + step * TRIAL.step;
    physics.advance(shell, velocity, TRIAL.step, flight);
    if (flight.trace.environmentSamples > 0) return 'current';
  }
  return null;
}
