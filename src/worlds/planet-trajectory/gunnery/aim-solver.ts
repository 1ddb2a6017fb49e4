import { Vector3 } from 'three';
import type { PlayerRecord } from '../../../engine/contracts/player-record';
import { levelled } from '../../../math/attitude';
import { ballisticElevation } from '../../../math/ballistics';
import { clamp } from '../../../math/scalars';
import { copyPoint, type Point3, type Triple } from '../../../math/vectors';
import { type AdvanceOptions, FLIGHT_STEP, type FlightField } from '../flight/flight-field';
import { emptyFrame } from '../ground/frames';
import type { PlanetGun } from './planet-gun';
import type { TankOnSphere } from './tank-on-sphere';

interface AimSolverParts {
  player: Pick<PlayerRecord, 'pos' | 'ty' | 'elev'>;
  physics: FlightField & { readonly tank: { readonly position: Readonly<Point3> } };
  tank: Pick<TankOnSphere, 'frame'>;
  gun: Pick<PlanetGun, 'peek'>;
  /** The most trial shots for one point. */
  corrections: number;
  /** The aim has moved. */
  aimChanged(): void;
}

/** rad */
const ELEVATION = { lowest: -0.45, highest: 0.78, outOfReach: 0.25 };
/** m */
const MUZZLE_HEIGHT = 3;
const MISS = { settled: 0.035, acceptable: 1.5 };
/** Of a miss, the share that one correction takes back. */
const GAIN = 0.7;
const MOST_STEPS = 1200;

const frame = emptyFrame();
const target = new Vector3();
const up = new Vector3();
const downrange = new Vector3();
const side = new Vector3();
const miss = new Vector3();
const shell = new Vector3();
const velocity = new Vector3();
const previous = new Vector3();
const from: AdvanceOptions = { time: 0 };

/** Lays the gun on a point by trial shots through the real field. It allocates nothing, so it may run in every step. */
export class AimSolver {
  /** How far before its target the last trial met the ground, m. */
  private shortfall = 0;

  constructor(private readonly parts: AimSolverParts) {}

  /** True when the shot will pass close by. A point right over or under the tank changes nothing. */
  aimAt(point: Readonly<Point3> | Triple): boolean {
    if (!this.follow(point)) return false;
    this.parts.aimChanged();
    return miss.length() < MISS.acceptable && this.shortfall < MISS.acceptable;
  }

  /**
   * Keeps the gun on a point from step to step; false when it cannot be laid. The aiming line goes on at its own pace:
   * begun anew in every step, it would never be finished.
   */
  follow(point: Readonly<Point3> | Triple): boolean {
    const { gun, corrections } = this.parts;
    copyPoint(point, target);
    if (!this.guess()) return false;
    for (let trial = 0; trial < corrections; trial++) if (this.correct()) break;
    gun.peek();
    return true;
  }

  /** The low arc over flat ground. */
  private guess(): boolean {
    const { player, physics, tank, gun } = this.parts;
    tank.frame(frame);
    const height = downrange.subVectors(target, player.pos).dot(frame.up) - MUZZLE_HEIGHT;
    const range = levelled(downrange, frame.up).length();
    if (!(range >= 1 && Number.isFinite(range))) return false;
    player.ty = Math.atan2(downrange.dot(frame.right), downrange.dot(frame.forward));
    const gravity = physics.mu / up.subVectors(physics.tank.position, physics.center).lengthSq();
    const elevation = ballisticElevation(range, height, gun.peek().round.velocity, gravity) ?? ELEVATION.outOfReach;
    player.elev = clamp(elevation, ELEVATION.lowest, ELEVATION.highest);
    return true;
  }

  /** One trial shot; true when it needs no correction. */
  private correct(): boolean {
    const { player, physics, gun } = this.parts;
    const launch = gun.peek();
    up.subVectors(launch.origin, physics.center).normalize();
    const range = levelled(downrange.subVectors(target, launch.origin), up).length();
    side.crossVectors(up, downrange.normalize());
    const arrived = this.fly(launch.origin, launch.velocity, range);
    if (miss.subVectors(target, shell).length() < MISS.settled && arrived) return true;
    const lever = Math.max(3, range);
    player.ty += GAIN * Math.atan2(miss.dot(side), lever);
    player.elev = clamp(player.elev + GAIN * Math.atan2(miss.dot(up), lever), ELEVATION.lowest, ELEVATION.highest);
    return false;
  }

  /**
   * Leaves `shell` where it has come so far downrange. It flies on through the ground: from where it struck, a target
   * round the planet's curve lies below, and the gun would be lowered when it has to be raised.
   */
  private fly(origin: Vector3, muzzleVelocity: Vector3, range: number): boolean {
    const { physics } = this.parts;
    const start = origin.dot(downrange);
    this.shortfall = 0;
    shell.copy(origin);
    velocity.copy(muzzleVelocity);
    for (let step = 0; step < MOST_STEPS; step++) {
      const before = previous.copy(shell).dot(downrange) - start;
      from.time = physics.elapsed + step * FLIGHT_STEP;
      physics.advance(shell, velocity, FLIGHT_STEP, from);
      const progress = shell.dot(downrange) - start;
      if (progress >= range) {
        shell.lerp(previous, (progress - range) / Math.max(1e-9, progress - before));
        return true;
      }
      if (this.shortfall === 0 && physics.groundDistance(shell) < 0) this.shortfall = range - progress;
    }
    return false;
  }
}
