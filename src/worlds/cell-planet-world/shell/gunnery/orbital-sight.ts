import { Vector3 } from 'three';
import type { AmmoId } from '../../../../catalogues/ids';
import { roundSpec } from '../../../../catalogues/round-spec';
import type { ShotLaunch } from '../../../../engine/contracts/sub-world';
import type { CellPlanetContext } from '../../../../engine/contracts/world-context';
import { levelled } from '../../../../math/attitude';
import { clamp } from '../../../../math/scalars';
import {
  centralGravityStep,
  type FlightField,
  orbitalElements,
  type PlanetGun,
  ROUND_RADIUS,
  type TankOnSphere,
} from '../../../planet-trajectory';

interface SightWorld {
  readonly ctx: Pick<CellPlanetContext, 'player' | 'ammo' | 'selectAmmo' | 'setPower'>;
  readonly physics: FlightField & { readonly tank: { readonly velocity: Pick<Vector3, 'x' | 'y' | 'z'> } };
  readonly tank: Pick<TankOnSphere, 'frame'>;
  readonly targetSearch: { contact(from: Vector3, to: Vector3): object | null };
}

const MESSAGES = {
  held: 'СНАЧАЛА ПОПАДИ В ЯДРО МАКРОФАГА.',
  moving: 'ОСТАНОВИСЬ ДЛЯ ТОЧНОГО КАСАТЕЛЬНОГО ВЫСТРЕЛА.',
  low: 'ИЗ ЯМЫ КАСАТЕЛЬНЫЙ ВЫСТРЕЛ УПРЁТСЯ В СКЛОН. ВЫЕДЬ НА МЕМБРАНУ.',
  blocked: 'ГОРЫ ПЕРЕКРЫВАЮТ НИЗКУЮ ОРБИТУ. ПОПРОБУЙ С ГРЕБНЯ ИЛИ ДРУГОГО МЕСТА.',
  set: 'КАСАТЕЛЬНЫЙ ПРИЦЕЛ ВЫСТАВЛЕН. ПЛОСКОСТЬ ОБХОДИТ ГОРЫ. C — ОБЗОР.',
};

/** The planes that are tried, from the turret's heading, rad. */
const YAW_OFFSETS = [0, 0.35, -0.35, 0.7, -0.7, 1.05, -1.05, Math.PI / 2, -Math.PI / 2, Math.PI];
const LEVELLINGS = 5;
const POWER = { least: 0.25, most: 1 };
/** m/s */
const MOVING = 0.35;
/** Of the muzzle above the base radius, m. */
const LOWEST = 0.2;
/** Above the base radius: over most hills, and low enough to pass things; m. */
const REHEARSAL_HEIGHT = 25;
const TRIAL = { step: 0.2 /* s */, parts: 8, periods: 1.02 };

const level = new Vector3();
const up = new Vector3();
const shell = new Vector3();
const velocity = new Vector3();
const previous = new Vector3();

/** Lays the gun for a circular orbit in the first free plane. A refusal leaves aim, charge and round as they were. */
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
  for (const offset of YAW_OFFSETS) {
    player.ty = ty + offset;
    layForCircle(world, gun);
    if (!isOrbitFree(world, gun.peek())) continue;
    ctx.setPower(player.power);
    return { isSet: true, message: MESSAGES.set };
  }
  Object.assign(player, { ty, elev, power });
  ctx.selectAmmo(ammo);
  gun.aimGun();
  return { isSet: false, message: MESSAGES.blocked };
}

/** For the loading screen: tries the planes from high above the tank, so that the first O finds its code compiled. */
export function rehearseOrbits(world: SightWorld): void {
  const { mu, radius } = world.physics;
  const frame = world.tank.frame();
  const origin = frame.up.clone().setLength(radius + REHEARSAL_HEIGHT);
  const along = frame.forward.clone().setLength(Math.sqrt(mu / origin.length()));
  for (const offset of YAW_OFFSETS) {
    isOrbitFree(world, { origin, velocity: along.clone().applyAxisAngle(frame.up, offset) });
  }
}

/** The muzzle speed rises evenly with the charge. */
function powerFor(ammo: AmmoId, speed: number): number {
  const slowest = roundSpec(ammo, undefined, 0).velocity;
  return (speed - slowest) / (roundSpec(ammo, undefined, 1).velocity - slowest);
}

/** The horizon at the muzzle is not the one at the hull, and the muzzle moves while the gun is laid. */
function layForCircle({ ctx, physics, tank }: SightWorld, gun: PlanetGun): void {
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
    .setLength(Math.sqrt(physics.mu / origin.length()))
    .sub(physics.tank.velocity);
  player.power = clamp(Math.round(1000 * powerFor(ctx.ammo(), velocity.length())) / 1000, POWER.least, POWER.most);
}

/** The currents are dear to ask, so they are asked last, and only of a path that is free otherwise. */
function isOrbitFree(world: SightWorld, launch: Pick<ShotLaunch, 'origin' | 'velocity'>): boolean {
  const { physics } = world;
  const { mu, center } = physics;
  const { period } = orbitalElements(launch.origin, launch.velocity, mu, center);
  if (period === null) return false;
  const steps = Math.ceil((TRIAL.periods * period) / TRIAL.step);
  shell.copy(launch.origin);
  velocity.copy(launch.velocity);
  for (let step = 0; step < steps; step++) {
    previous.copy(shell);
    for (let part = 0; part < TRIAL.parts; part++)
      centralGravityStep(shell, velocity, TRIAL.step / TRIAL.parts, mu, center);
    if (physics.groundContact(previous, shell, ROUND_RADIUS) || world.targetSearch.contact(previous, shell))
      return false;
  }
  const flight = { time: 0, trace: { environmentSamples: 0 } };
  shell.copy(launch.origin);
  velocity.copy(launch.velocity);
  for (let step = 0; step < steps && flight.trace.environmentSamples === 0; step++) {
    flight.time = physics.elapsed + step * TRIAL.step;
    physics.advance(shell, velocity, TRIAL.step, flight);
  }
  return flight.trace.environmentSamples === 0;
}
