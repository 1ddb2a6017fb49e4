import type { Vector3 } from 'three';
import { type Point3, type Triple, toTriple } from '../../../math/vectors';
import { type EnvironmentTrace, type OrbitalElements, orbitalElements } from './central-field';

interface RoundImpact {
  /** Physics time, s. */
  time: number;
  position: Triple;
  speed: number;
  target: string | undefined;
  weak: boolean;
}

export interface ImpactEvent extends RoundImpact {
  type: 'impact';
  id: string;
}

/** A shell on a sphere: a point in the central field, without a body. */
export interface RoundRecord extends EnvironmentTrace {
  readonly id: string;
  /** kg; the flight does not depend on it. */
  mass: number;
  radius: number;
  readonly p: Vector3;
  readonly v: Vector3;
  alive: boolean;
  /** "flight", then "impact", or the word of the world that ended it. Only "flight" flies. */
  status: string;
  /** s */
  age: number;
  /** Swept about the centre since the launch, rad. */
  angularTravel: number;
  readonly initial: OrbitalElements;
  readonly initialRadius: number;
  radialMin: number;
  radialMax: number;
  /** Largest drifts against the launch, as shares. */
  maxEnergyError: number;
  maxMomentumError: number;
  samples: number;
  impact?: RoundImpact;
}

export type ProjectileState = ReturnType<typeof describeRound>;

export function describeRound(round: RoundRecord, mu: number, centre: Readonly<Point3>) {
  const { id, alive, status, age, angularTravel, p, v, initial, initialRadius, radialMin, radialMax } = round;
  return {
    id,
    alive,
    status,
    age,
    angularTravel,
    position: toTriple(p),
    velocity: toTriple(v),
    initial,
    ...orbitalElements(p, v, mu, centre),
    radialMin,
    radialMax,
    radialError: Math.max(Math.abs(radialMin - initialRadius), Math.abs(radialMax - initialRadius)),
    maxEnergyError: round.maxEnergyError,
    maxMomentumError: round.maxMomentumError,
    environmentSamples: round.environmentSamples ?? 0,
    environmentDeltaV: toTriple(round.environmentDeltaV ?? { x: 0, y: 0, z: 0 }),
    impact: round.impact,
  };
}
