import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import {
  advanceTrajectoryPrediction,
  beginTrajectoryPrediction,
  centralGravityStep,
  type EnvironmentAcceleration,
  orbitalElements,
  type TrajectoryPrediction,
} from '../../../src/worlds/planet-trajectory';
import { bareSphere, cellGround, planet, play } from './planets';

const MU = 474804;
const at = (x: number, y: number, z: number) => new Vector3(x, y, z);
const emptyPlanet = (ground = bareSphere()) => planet(ground, { tank: false });

function finish(job: TrajectoryPrediction): TrajectoryPrediction {
  while (!job.done) advanceTrajectoryPrediction(job, { budget: Infinity });
  return job;
}

test('the elements of a circle, of a shot straight up and of an escape', () => {
  const circle = orbitalElements(at(0, 220, 0), at(0, 0, Math.sqrt(MU / 220)), MU);
  expect([circle.circularSpeed, circle.escapeSpeed, circle.period!].map((n) => n.toFixed(2))).toEqual([
    '46.46',
    '65.70',
    '29.75',
  ]);
  expect(circle.periapsis).toBeCloseTo(220);
  expect(circle.apoapsis).toBeCloseTo(220);
  const upright = orbitalElements(at(0, 220, 0), at(0, 30, 0), MU);
  expect(upright.apoapsis).toBeCloseTo(MU / (MU / 220 - 450));
  expect(orbitalElements(at(0, 220, 0), at(0, 0, 70), MU)).toMatchObject({ apoapsis: Infinity, period: null });
  expect(() => centralGravityStep(at(0, 220, 0), at(0, 0, 0), NaN, MU)).toThrow('Invalid central integration time');
});

describe('a round', () => {
  test('at circular speed comes round to its start', () => {
    const physics = emptyPlanet();
    const round = physics.launch(at(0, 240, 0), at(0, 0, Math.sqrt(MU / 240)));
    play(physics, round.initial.period!);
    expect(round.p.distanceTo(at(0, 240, 0))).toBeLessThan(0.5);
    expect(round.angularTravel).toBeCloseTo(2 * Math.PI, 2);
    expect(physics.projectileState(round)).toMatchObject({ id: 'round-1', alive: true, environmentSamples: 0 });
    expect(Math.max(round.maxEnergyError, round.maxMomentumError)).toBeLessThan(1e-6);
  });

  test('goes through what it pierces, slower, and no decision takes it through the ground', () => {
    const physics = emptyPlanet();
    // The mat lies so low that a step leads through it and into the ground.
    const things = [230, 220.2].map((y) => ({ fraction: 0, point: at(0, y, 0), hit: { kind: 'thing' } }));
    const met: unknown[] = [];
    physics.projectileContact = (from, to) => {
      const thing = things.find(({ point }) => from.y > point.y && to.y <= point.y);
      return thing ? Object.assign(thing, { fraction: (from.y - thing.point.y) / (from.y - to.y) }) : null;
    };
    physics.onProjectileContact = (_round, contact) => {
      met.push((things as unknown[]).indexOf(contact));
      return { pierce: true, speedScale: 0.5 };
    };
    const round = physics.launch(at(0, 240, 0), at(0, -60, 0), { id: 'mine' });
    const later = physics.launch(at(0, 400, 0), at(0, 0, 40));
    play(physics, 1);
    expect(met).toEqual([0, 1, -1]);
    expect(later.age).toBeCloseTo(1);
    expect(round.p.y).toBeCloseTo(220.14, 5);
    expect(round.impact!.speed).toBeLessThan(35);
    expect(physics.events).toMatchObject([{ type: 'impact', id: 'mine', target: 'ground', weak: false }]);
    expect(physics.nextId).toBe(2);
  });
});

describe('a prediction', () => {
  const gusts: EnvironmentAcceleration = (_place, _velocity, time) => ({ x: 4 * Math.sin(time), y: 0, z: 0 });

  const cell = cellGround();
  const [ridge] = cell.topography!.biomes;

  test.each([
    { environment: undefined, origin: at(0, 224, 0), velocity: at(5, 12, 30) },
    { environment: gusts, origin: at(0, 224, 0), velocity: at(5, 12, 30) },
    // Onto a mountain.
    {
      environment: undefined,
      origin: cell.surfacePoint(ridge!.normal, 15),
      velocity: ridge!.normal.clone().multiplyScalar(-15),
    },
  ])('lands where the shot does (%#)', ({ environment, ...launch }) => {
    const physics = emptyPlanet(cell);
    physics.environmentAcceleration = environment;
    play(physics, 1);
    const job = finish(beginTrajectoryPrediction(physics, launch, { maxHeight: 44 }));
    const round = physics.launch(launch.origin, launch.velocity);
    play(physics, 12);
    expect(job).toMatchObject({ truncated: false, target: null });
    expect(job.impact!.distanceTo(round.p)).toBeLessThan(1e-4);
    expect(job.impactTime).toBeCloseTo(round.age, 6);
    expect((round.environmentSamples ?? 0) > 0).toBe(environment !== undefined);
  });

  test('keeps to its budget, and gives up on an escape', () => {
    const physics = emptyPlanet();
    const launch = { origin: at(0, 224, 0), velocity: at(0, 60, 60) };
    expect(beginTrajectoryPrediction(physics, launch, { moving: true }).steps).toBe(360);
    const job = beginTrajectoryPrediction(physics, launch);
    expect(advanceTrajectoryPrediction(job, { budget: 0 }).lastSteps).toBe(1);
    expect(advanceTrajectoryPrediction(job, { budget: Infinity }).lastSteps).toBe(600);
    expect(finish(job)).toMatchObject({ truncated: true, impact: null });
    expect(job.step).toBeLessThan(job.steps);
  });

  test('that lands in its very last step is not truncated', () => {
    const job = beginTrajectoryPrediction(emptyPlanet(), { origin: at(0, 220.3, 0), velocity: at(0, -60, 0) });
    job.steps = 1;
    expect(finish(job)).toMatchObject({ truncated: false, impact: { y: expect.closeTo(220.14, 5) } });
  });
});
