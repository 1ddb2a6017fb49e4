import { Vector3 } from 'three';
import { type Point3, type Triple, toTriple } from '../../../math/vectors';

/** What is pulled: an environment may treat them differently. */
export type PulledKind = 'projectile' | 'tank' | 'debris';

/** An acceleration besides gravity, m/s². It may not keep its arguments, and may answer with a scratch vector. */
export type EnvironmentAcceleration = (
  position: Readonly<Point3>,
  velocity: Readonly<Point3>,
  time: number,
  subject: { readonly kind: PulledKind },
) => Readonly<Point3> | null | undefined;

/** What an environment has done to a flight. */
export interface EnvironmentTrace {
  /** Steps in which it acted. */
  environmentSamples?: number;
  /** m/s */
  environmentDeltaV?: Vector3;
}

/** The conic that a free flight follows. Distances count from the planet's centre; energy and momentum are per kg. */
export interface OrbitalElements {
  radius: number;
  speed: number;
  radialSpeed: number;
  specificEnergy: number;
  angularMomentum: number;
  angularMomentumVector: Triple;
  eccentricity: number;
  eccentricityVector: Triple;
  semiMajorAxis: number;
  periapsis: number;
  apoapsis: number;
  circularSpeed: number;
  escapeSpeed: number;
  /** s; null for a flight that never comes back. */
  period: number | null;
}

/** One record for each kind, so that asking an environment allocates nothing. */
export const PULLED: Readonly<Record<PulledKind, { readonly kind: PulledKind }>> = {
  projectile: { kind: 'projectile' },
  tank: { kind: 'tank' },
  debris: { kind: 'debris' },
};

const ORIGIN: Readonly<Point3> = { x: 0, y: 0, z: 0 };

const offset = new Vector3();
const momentum = new Vector3();
const apsis = new Vector3();

/** The inverse-square pull, m/s²; `mu` is the surface gravity times the radius squared. */
export function radialGravity(position: Readonly<Point3>, mu: number, centre?: Readonly<Point3>): Vector3;
export function radialGravity<Out extends Point3>(
  position: Readonly<Point3>,
  mu: number,
  centre: Readonly<Point3> | undefined,
  out: Out,
): Out;
export function radialGravity(position: Readonly<Point3>, mu: number, centre = ORIGIN, out: Point3 = new Vector3()) {
  const x = position.x - centre.x;
  const y = position.y - centre.y;
  const z = position.z - centre.z;
  const squared = x * x + y * y + z * z;
  const pull = squared < 1e-12 ? 0 : -mu / (squared * Math.sqrt(squared));
  out.x = x * pull;
  out.y = y * pull;
  out.z = z * pull;
  return out;
}

function requireFiniteTime(dt: number): void {
  if (!Number.isFinite(dt)) throw new Error('Invalid central integration time');
}

/** One velocity-Verlet step, in place. It is symplectic, so a long flight stays on its ellipse. */
export function centralGravityStep<P extends Point3>(
  position: P,
  velocity: Point3,
  dt: number,
  mu: number,
  centre = ORIGIN,
): P {
  requireFiniteTime(dt);
  gravityKick(position, velocity, dt / 2, mu, centre);
  position.x += velocity.x * dt;
  position.y += velocity.y * dt;
  position.z += velocity.z * dt;
  gravityKick(position, velocity, dt / 2, mu, centre);
  return position;
}

function gravityKick(position: Point3, velocity: Point3, dt: number, mu: number, centre: Readonly<Point3>): void {
  const x = position.x - centre.x;
  const y = position.y - centre.y;
  const z = position.z - centre.z;
  const squared = x * x + y * y + z * z;
  const kick = (-mu * dt) / (squared * Math.sqrt(squared));
  velocity.x += x * kick;
  velocity.y += y * kick;
  velocity.z += z * kick;
}

/** The same step between two half kicks of an environment. */
export function environmentGravityStep<P extends Point3>(
  position: P,
  velocity: Point3,
  dt: number,
  mu: number,
  centre: Readonly<Point3>,
  environment: EnvironmentAcceleration | null | undefined,
  time = 0,
  kind: PulledKind = 'projectile',
  trace: EnvironmentTrace | null = null,
): P {
  if (!environment) return centralGravityStep(position, velocity, dt, mu, centre);
  requireFiniteTime(dt);
  const first = environment(position, velocity, time, PULLED[kind]) ?? ORIGIN;
  if (trace && first.x ** 2 + first.y ** 2 + first.z ** 2 > 1e-14) {
    trace.environmentSamples = (trace.environmentSamples ?? 0) + 1;
  }
  environmentKick(velocity, first, dt / 2, trace);
  centralGravityStep(position, velocity, dt, mu, centre);
  environmentKick(velocity, environment(position, velocity, time + dt, PULLED[kind]) ?? ORIGIN, dt / 2, trace);
  return position;
}

function environmentKick(velocity: Point3, pull: Readonly<Point3>, dt: number, trace: EnvironmentTrace | null): void {
  velocity.x += pull.x * dt;
  velocity.y += pull.y * dt;
  velocity.z += pull.z * dt;
  if (!trace) return;
  trace.environmentDeltaV ??= new Vector3();
  trace.environmentDeltaV.addScaledVector(offset.copy(pull), dt);
}

export function orbitalElements(
  position: Readonly<Point3>,
  velocity: Readonly<Point3>,
  mu: number,
  centre = ORIGIN,
): OrbitalElements {
  const radius = offset.subVectors(position, centre).length();
  const speed = apsis.copy(velocity).length();
  const specificEnergy = (speed * speed) / 2 - mu / radius;
  const angularMomentum = momentum.crossVectors(offset, velocity).length();
  apsis.cross(momentum).divideScalar(mu);
  const eccentricity = apsis.addScaledVector(offset, -1 / radius).length();
  const semiMajorAxis = Math.abs(specificEnergy) > 1e-12 ? -mu / (2 * specificEnergy) : Infinity;
  const periapsis = angularMomentum ** 2 / mu / (1 + eccentricity);
  const bound = specificEnergy < 0;
  return {
    radius,
    speed,
    radialSpeed: offset.dot(velocity) / radius,
    specificEnergy,
    angularMomentum,
    angularMomentumVector: toTriple(momentum),
    eccentricity,
    eccentricityVector: toTriple(apsis),
    semiMajorAxis,
    periapsis,
    // Equal to p / (1 − e), which is 0 / 0 for a shot straight up.
    apoapsis: bound ? 2 * semiMajorAxis - periapsis : Infinity,
    circularSpeed: Math.sqrt(mu / radius),
    escapeSpeed: Math.sqrt((2 * mu) / radius),
    period: bound ? 2 * Math.PI * Math.sqrt(semiMajorAxis ** 3 / mu) : null,
  };
}
