import { Vector3 } from 'three';
import { type Point3, type Triple, toTriple } from '../../../math/vectors';
import { type OrbitalElements, orbitalElements } from './central-field';
import {
  type AdvanceOptions,
  FLIGHT_STEP,
  type FlightField,
  type HitTarget,
  meetsTargetFirst,
  ROUND_RADIUS,
  type TargetContact,
  timeToGround,
} from './flight-field';

export type TargetTest = (from: Vector3, to: Vector3) => TargetContact | null | undefined;

interface PredictedLaunch {
  readonly origin: Readonly<Point3>;
  readonly velocity: Readonly<Point3>;
}

interface PredictionOptions {
  /** Physics time of the launch, s. */
  time?: number;
  /** Of the highest ground above the base radius, m. */
  maxHeight?: number;
  /** The gun moves, so a long path would be stale before it is finished. */
  moving?: boolean;
  contact?: TargetTest;
}

interface PredictionBudget {
  /** ms */
  budget?: number;
  maxSteps?: number;
  now?: () => number;
}

/** A copy of a shot, flown a little further in each frame. `dt` and `steps` may be changed before the first step. */
export interface TrajectoryPrediction {
  readonly physics: FlightField;
  readonly launch: PredictedLaunch;
  readonly elements: OrbitalElements;
  dt: number;
  readonly time: number;
  readonly maxHeight: number;
  readonly contact: TargetTest;
  readonly p: Vector3;
  readonly v: Vector3;
  readonly previous: Vector3;
  readonly beforeVelocity: Vector3;
  step: number;
  steps: number;
  readonly points: Triple[];
  /** Flight time at each point, s. */
  readonly times: number[];
  impact: Vector3 | null;
  target: HitTarget | null;
  impactTime: number | null;
  done: boolean;
  /** It ended without a contact. */
  truncated: boolean;
  lastSteps: number;
  /** ms */
  lastCost: number;
}

/** How far a prediction looks ahead, s. */
const HORIZON = { moving: 3, bound: 60, unbound: 30 };
/** Nothing that can be hit is higher above the base radius, m. */
const TARGET_CEILING = 130;
const ESCAPE_RADII = 4;
const STEPS_PER_POINT = 6;

const wallClock = (): number => performance.now();
const meetNothing: TargetTest = () => null;
const from: AdvanceOptions = { time: 0 };

export function beginTrajectoryPrediction(
  physics: FlightField,
  launch: PredictedLaunch,
  { time = physics.elapsed, maxHeight = 0, moving = false, contact = meetNothing }: PredictionOptions = {},
): TrajectoryPrediction {
  const { origin, velocity } = launch;
  const elements = orbitalElements(origin, velocity, physics.mu, physics.center);
  const atRest = elements.period === null ? HORIZON.unbound : Math.min(HORIZON.bound, elements.period);
  return {
    physics,
    launch,
    elements,
    dt: FLIGHT_STEP,
    time,
    maxHeight,
    contact,
    p: new Vector3().copy(origin),
    v: new Vector3().copy(velocity),
    previous: new Vector3().copy(origin),
    beforeVelocity: new Vector3().copy(velocity),
    step: 0,
    steps: Math.ceil((moving ? HORIZON.moving : atRest) / FLIGHT_STEP),
    points: [toTriple(origin)],
    times: [0],
    impact: null,
    target: null,
    impactTime: null,
    done: false,
    truncated: false,
    lastSteps: 0,
    lastCost: 0,
  };
}

/**
 * Makes at least one step, and no further one once the budget is spent. So many steps reach any ground in sight: the
 * crosshair, which waits for the path's end, keeps up with the mouse.
 */
export function advanceTrajectoryPrediction(
  job: TrajectoryPrediction,
  { budget = 1.5, maxSteps = 600, now = wallClock }: PredictionBudget = {},
): TrajectoryPrediction {
  const began = now();
  let count = 0;
  while (!job.done && job.step < job.steps && count < maxSteps && !(count > 0 && now() - began >= budget)) {
    flyStep(job);
    count++;
  }
  if (!job.done && job.step >= job.steps) job.done = job.truncated = true;
  job.lastSteps = count;
  job.lastCost = now() - began;
  return job;
}

function flyStep(job: TrajectoryPrediction): void {
  const { physics, p, v, previous, beforeVelocity, dt } = job;
  const began = job.step * dt;
  previous.copy(p);
  beforeVelocity.copy(v);
  from.time = job.time + began;
  physics.advance(p, v, dt, from);
  job.step++;

  const radius = p.distanceTo(physics.center);
  const height = Math.min(radius, previous.distanceTo(physics.center)) - physics.radius;
  const ground = height < job.maxHeight + 1 ? physics.groundContact(previous, p, ROUND_RADIUS) : null;
  const target = height < TARGET_CEILING ? job.contact(previous, p) : null;
  if (meetsTargetFirst(target, ground)) {
    p.copy(target.point);
    job.target = target.hit;
    land(job, began + dt * target.fraction);
  } else if (ground) {
    const flown = timeToGround(physics, previous, beforeVelocity, ROUND_RADIUS, job.time + began, dt);
    physics.advance(p.copy(previous), v.copy(beforeVelocity), flown, from);
    land(job, began + flown);
  } else {
    if (job.step % STEPS_PER_POINT === 0) record(job, job.step * dt);
    if (job.elements.specificEnergy >= 0 && radius > ESCAPE_RADII * physics.radius) job.done = job.truncated = true;
  }
}

function land(job: TrajectoryPrediction, time: number): void {
  job.impact = job.p.clone();
  job.impactTime = time;
  job.done = true;
  record(job, time);
}

function record(job: TrajectoryPrediction, time: number): void {
  job.points.push(toTriple(job.p));
  job.times.push(time);
}
