import { Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { levelled } from '../../../../math/attitude';
import { clamp, smoothBetween } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import type { PulledKind } from '../../../planet-trajectory';
import { STREAM_AXIS, STREAM_FORWARD, streamFlow } from './stream-circle';

/** The whirl that a burst carrier leaves on the ground. */
export interface CytoplasmSpill {
  readonly id: string;
  readonly position: Vector3;
  readonly normal: Vector3;
  /** On the physics clock. */
  readonly started: number;
}

/** m: from the middle line, from a pole, and above the ground. */
export const STREAM = {
  halfWidth: { full: 15, none: 29 },
  quietCap: { none: 55, full: 65 },
  ceiling: { tank: 12, debris: 35, projectile: 17 },
} as const;
/** m and s; the swirl in m/s², the drag for each m/s. */
export const SPILL = {
  radius: 19,
  core: 4,
  thickness: 15,
  ceiling: 14,
  duration: 12,
  fadesAt: 9,
  swirl: { tank: 4, debris: 12, projectile: 7 },
  tankDrag: 0.35,
} as const;

/** Nothing acts outside these heights over the base radius, m. */
const SHELL = { lowest: -70, highest: 100 };
/** A body is brought towards the speed (m/s) at the rate (1/s), within the limits (m/s²). */
const CARRY = {
  tank: { speed: 9, rate: 0.42, least: -4, most: 6 },
  debris: { speed: 27, rate: 1.2, least: -12, most: 22 },
};
/** m/s²; `perMetre` off the middle line. */
const CENTRING = { perMetre: 0.06, most: 1.5 };
const SHELL_PUSH = 3.2;
const STRONGEST = 65;
const FAINTEST_GAIN = 0.001;

const radial = new Vector3();
const way = new Vector3();
const offset = new Vector3();

/** 1 until a spill begins to fade, 0 at its end. */
export const spillFreshness = (age: number): number => 1 - smoothBetween(SPILL.fadesAt, SPILL.duration, age);

/** What the stream and the spills do to things near the ground. */
export class StreamField {
  private readonly capEdge: { none: number; full: number };
  /** The height of the point in question; NaN until it is needed, for the ground is dear to ask. */
  private height = Number.NaN;

  constructor(
    private readonly terrain: SphericalSurface,
    private readonly spills: readonly CytoplasmSpill[],
  ) {
    const { none, full } = STREAM.quietCap;
    this.capEdge = { none: Math.cos(none / terrain.radius), full: Math.cos(full / terrain.radius) };
  }

  /** m/s² */
  pull(position: Readonly<Point3>, velocity: Readonly<Point3>, time: number, kind: PulledKind, out: Vector3): Vector3 {
    const { terrain, spills } = this;
    const distance = radial.subVectors(position, terrain.center).length();
    out.set(0, 0, 0);
    if (distance > terrain.radius + SHELL.highest || distance < terrain.radius + SHELL.lowest) return out;
    radial.divideScalar(distance);
    this.height = Number.NaN;
    this.addStream(position, velocity, time, kind, out);
    for (let index = 0; index < spills.length; index++) {
      this.addSpill(spills[index]!, position, velocity, time, kind, out);
    }
    return out.lengthSq() > STRONGEST ** 2 ? out.setLength(STRONGEST) : out;
  }

  summary(point: Readonly<Point3>) {
    const direction = this.terrain.upAt(point);
    const crossTrack = Math.abs(this.crossTrack(direction));
    const height = this.terrain.signedDistance(point);
    const isInBand = crossTrack < STREAM.halfWidth.none && Math.abs(direction.y) < this.capEdge.none;
    const inStream = isInBand && height < STREAM.ceiling.tank;
    return { inStream, crossTrack, height, direction: toTriple(streamFlow(direction)) };
  }

  /** m from the middle line, positive along the axis. */
  private crossTrack(direction: Vector3): number {
    return Math.asin(clamp(direction.dot(STREAM_AXIS), -1, 1)) * this.terrain.radius;
  }

  private heightOf(position: Readonly<Point3>): number {
    if (Number.isNaN(this.height)) this.height = this.terrain.signedDistance(position);
    return this.height;
  }

  private addStream(position: Point3, velocity: Point3, time: number, kind: PulledKind, sum: Vector3): void {
    const aside = this.crossTrack(radial);
    const inBand = 1 - smoothBetween(STREAM.halfWidth.full, STREAM.halfWidth.none, Math.abs(aside));
    const offCaps = 1 - smoothBetween(this.capEdge.full, this.capEdge.none, Math.abs(radial.y));
    if (inBand <= FAINTEST_GAIN || offCaps <= FAINTEST_GAIN) return;
    const height = this.heightOf(position);
    const ceiling = STREAM.ceiling[kind];
    const inHeight = smoothBetween(-2, 0.5, height) * (1 - smoothBetween(ceiling - 5, ceiling, height));
    if (inHeight <= 0) return;

    const pulse = 0.75 + 0.25 * Math.sin(0.82 * time - 3 * Math.atan2(radial.dot(STREAM_FORWARD), radial.y));
    const strength = inBand * offCaps * inHeight * pulse;
    const flow = streamFlow(radial, way);
    if (kind === 'projectile') {
      sum.addScaledVector(flow, SHELL_PUSH * strength);
      return;
    }
    const { speed, rate, least, most } = CARRY[kind];
    sum.addScaledVector(flow, clamp(rate * (speed - flow.dot(velocity)), least, most) * strength);
    if (kind !== 'tank') return;
    const centring = clamp(CENTRING.perMetre * aside, -CENTRING.most, CENTRING.most);
    sum.addScaledVector(levelled(way.copy(STREAM_AXIS), radial).normalize(), -centring * strength);
  }

  private addSpill(
    { position: middle, normal, started }: CytoplasmSpill,
    position: Point3,
    velocity: Point3,
    time: number,
    kind: PulledKind,
    sum: Vector3,
  ): void {
    const age = time - started;
    if (age < 0 || age >= SPILL.duration || offset.subVectors(position, middle).length() > SPILL.radius) return;
    if (Math.abs(offset.dot(normal)) > SPILL.thickness || this.heightOf(position) > SPILL.ceiling) return;
    const fromMiddle = levelled(offset, normal).length();
    const strength = (1 - smoothBetween(SPILL.core, SPILL.radius, fromMiddle)) * spillFreshness(age);
    sum.addScaledVector(way.crossVectors(normal, offset).normalize(), SPILL.swirl[kind] * strength);
    if (kind === 'tank') sum.addScaledVector(levelled(way.copy(velocity), normal), -SPILL.tankDrag * strength);
  }
}
