import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { EnvironmentTrace, PulledKind } from './central-field';

/** The longest step of a round's flight, s. */
export const FLIGHT_STEP = 1 / 120;
/** m */
export const ROUND_RADIUS = 0.14;

const BISECTIONS = 30;

export interface AdvanceOptions {
  /** Physics time at the start, s. */
  time?: number;
  kind?: PulledKind;
  trace?: EnvironmentTrace | null;
}

/** Where a segment first meets something. */
export interface SegmentContact {
  /** 0..1 along the segment. */
  fraction: number;
  point: Readonly<Point3>;
  normal?: Readonly<Point3>;
}

/** A thing that a round has met. */
export type HitTarget = string | { readonly id?: string | number; readonly kind?: string };

export interface TargetContact extends SegmentContact {
  hit: HitTarget;
  /** A weak spot was met. */
  weak?: boolean;
}

export interface GroundProbe {
  groundContact(a: Readonly<Point3>, b: Readonly<Point3>, radius?: number): SegmentContact | null | undefined;
  /** Of a ball's underside above the ground, m. */
  groundDistance(point: Readonly<Point3>, radius?: number): number;
}

/** What a flight, real or foreseen, needs of a planet's physics. */
export interface FlightField extends GroundProbe {
  readonly mu: number;
  readonly center: Readonly<Point3>;
  readonly radius: number;
  readonly elapsed: number;
  advance(position: Vector3, velocity: Vector3, dt: number, options?: Readonly<AdvanceOptions>): unknown;
}

/** The name under which a hit is reported. */
export function targetName(hit: HitTarget): string | undefined {
  return typeof hit === 'string' ? hit : (hit.id?.toString() ?? hit.kind);
}

/** A tie goes to the ground. */
export function meetsTargetFirst(
  target: TargetContact | null | undefined,
  ground: SegmentContact | null | undefined,
): target is TargetContact {
  return !!target && (!ground || target.fraction < ground.fraction);
}

const probe = new Vector3();
const probeVelocity = new Vector3();
const from: AdvanceOptions = { time: 0 };

/** The earliest time within `span` seconds at which a flight touches the ground: on its curve, not on the chord. */
export function timeToGround(
  field: Pick<FlightField, 'advance' | 'groundDistance'>,
  position: Readonly<Point3>,
  velocity: Readonly<Point3>,
  radius: number,
  time: number,
  span: number,
): number {
  let clear = 0;
  let touching = span;
  from.time = time;
  for (let i = 0; i < BISECTIONS; i++) {
    const middle = (clear + touching) / 2;
    field.advance(probe.copy(position), probeVelocity.copy(velocity), middle, from);
    if (field.groundDistance(probe, radius) <= 0) touching = middle;
    else clear = middle;
  }
  return touching;
}
