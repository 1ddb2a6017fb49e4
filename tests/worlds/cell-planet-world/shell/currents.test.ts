import { Quaternion, Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { CellCirculation } from '../../../../src/worlds/cell-planet-world/shell/currents/cell-circulation';
import { CellPlanetPumps } from '../../../../src/worlds/cell-planet-world/shell/currents/cell-planet-pumps';
import { pumpPhase } from '../../../../src/worlds/cell-planet-world/shell/currents/pump-cycle';
import {
  STREAM_AXIS,
  streamDirection,
  streamFlow,
} from '../../../../src/worlds/cell-planet-world/shell/currents/stream-circle';
import { CellPlanetTraffic } from '../../../../src/worlds/cell-planet-world/shell/traffic/cell-planet-traffic';
import { arcStep } from '../../../../src/worlds/cell-planet-world/surface/arcs';
import type { PulledKind } from '../../../../src/worlds/planet-trajectory';
import { expectKnown } from '../../../play/picture';
import { STEP } from '../../planet-trajectory/planets';
import { barePlanet } from '../surface/bare-planet';

const STILL = new Vector3();
/** From straight ahead round to the right. */
const ARROWS = '↑↗→↘↓↙←↖';

describe('the pump', () => {
  test.each([
    [0, { phase: 'inhale', progress: 0, cycle: 0, timeToEject: 5 }],
    [3, { phase: 'swell' }],
    [5, { phase: 'eject', envelope: 0, timeToEject: 0 }],
    [6.25, { phase: 'rest', timeToEject: 10.75 }],
    [-1, { cycle: -1, local: 11 }],
  ])('at %d s', (time, phase) => expect(pumpPhase(time)).toMatchObject(phase));

  test('throws what is in its core, and pushes only shells along its channel', () => {
    const pumps = new CellPlanetPumps(barePlanet());
    const { pos, normal, frame } = pumps.entities[0]!;
    const pullAt = (ahead: number, up: number, kind: PulledKind, time = 5.625) => {
      const place = pos.clone().addScaledVector(frame.forward, ahead).addScaledVector(frame.up, up);
      return pumps.acceleration(place, STILL, time, { kind });
    };
    expect(pullAt(0, 0, 'tank').dot(normal)).toBeCloseTo(40);
    expect(pullAt(0, 0, 'tank').length()).toBeCloseTo(Math.hypot(40, 18));
    expect(pullAt(30, 2, 'projectile').length()).toBeCloseTo(Math.hypot(4, 65));
    expect(pullAt(3, 0, 'tank', 1.5).dot(frame.forward), 'it draws breath').toBeLessThan(-1);
    expect(pullAt(30, 2, 'tank').length()).toBe(0);
    expect(pullAt(30, 2, 'projectile', 1).length()).toBe(0);
    expect(pullAt(0, 14.1, 'tank').length()).toBe(0);
    expect(pullAt(0, 0, 'tank', Number.NaN).length()).toBe(0);
  });

  test('draws in what is round it, and blows it along its channel and nowhere else', async () => {
    const pumps = new CellPlanetPumps(barePlanet());
    const { pos, frame } = pumps.entities[0]!;
    const letterAt = (ahead: number, across: number, kind: PulledKind, time: number): string => {
      const place = pos.clone().addScaledVector(frame.forward, ahead).addScaledVector(frame.right, across);
      const pull = pumps.acceleration(place.addScaledVector(frame.up, 2), STILL, time, { kind });
      if (pull.length() < 0.5) return '·';
      const turn = Math.atan2(pull.dot(frame.right), pull.dot(frame.forward));
      return ARROWS[Math.round((4 * turn) / Math.PI + 8) % 8]!;
    };
    const maps = (['tank', 'projectile'] as const).flatMap((kind) =>
      Object.entries({ inhales: 1.5, ejects: 5.625, rests: 8 }).map(([phase, time]) => {
        const rows = [60, 50, 40, 30, 20, 10, 6, 3, -3, -6, -10, -20].map((ahead) =>
          [-12, -7, -4, -1, 1, 4, 7, 12].map((across) => letterAt(ahead, across, kind, time)).join(' '),
        );
        return [`${kind}, while it ${phase}`, ...rows].join('\n');
      }),
    );
    const map = maps.join('\n\n');
    await expectKnown('planet/pump-field', map, (known) => known === map);
  });

  test('is charged once in a breath, only by its valve, and dies with it', () => {
    const world = barePlanet();
    const pumps = new CellPlanetPumps(world);
    const pump = pumps.entities[0]!;
    const strike = (time: number, damage: number, weak = true) => {
      world.clock.time = time;
      world.events.length = 0;
      pump.hit(damage, null, { weak });
      pumps.update(STEP);
      return world.events.map(({ type }) => type);
    };
    expect(strike(1, 50, false)).toEqual(['pump-rim-hit']);
    expect(strike(4, 10)).toEqual(['pump-valve-hit']);
    expect(strike(13, 10)).toEqual(['pump-valve-charged', 'pump-valve-hit']);
    expect(strike(14, 10)).toEqual(['pump-valve-hit']);
    expect(strike(14, Number.NaN)).toEqual([]);
    expect(strike(25, 200)).toEqual(['pump-valve-hit', 'pump-disabled']);
    expect(world.events[0]).toMatchObject({ damage: 150, hp: 0 });
    expect(pumps.colliders()).toEqual([]);
    expect(pumps.acceleration(pump.pos, STILL, 5.6, { kind: 'tank' }).length()).toBe(0);
  });
});

describe('the stream', () => {
  const world = barePlanet();
  const circulation = new CellCirculation(world);
  const { radius, terrain } = world;

  test.each<[string, number, number, number, PulledKind, number, number]>([
    ['a tank at rest', 100, 0, 1.8, 'tank', 0, 3.78],
    ['a tank as fast as the stream', 100, 0, 1.8, 'tank', 9, 0],
    ['a faster tank', 100, 0, 1.8, 'tank', 20, -4],
    ['a tank beside it', 100, 29.1, 1.8, 'tank', 0, 0],
    ['a tank near the pole', 40, 0, 1.8, 'tank', 0, 0],
    ['debris high up', 100, 0, 20, 'debris', 0, 22],
    ['a low shell', 100, 0, 5, 'projectile', 0, 3.2],
    ['a high shell', 100, 0, 20, 'projectile', 0, 0],
  ])('%s', (_, fromPole, aside, height, kind, speed, along) => {
    const angle = fromPole / radius;
    const direction = arcStep(streamDirection(angle), STREAM_AXIS, aside, radius);
    const flow = streamFlow(direction);
    const peak = (Math.PI / 2 + 3 * angle) / 0.82;
    const place = terrain.surfacePoint(direction, height);
    const pull = circulation.acceleration(place, flow.clone().multiplyScalar(speed), peak, { kind });
    expect(pull.dot(flow)).toBeCloseTo(along);
  });

  test.each([-12, 12])('brings a tank that is %d m aside back to its middle', (aside) => {
    const direction = arcStep(streamDirection(100 / radius), STREAM_AXIS, aside, radius);
    const pull = circulation.acceleration(terrain.surfacePoint(direction, 1.8), STILL, 1, { kind: 'tank' });
    expect(-Math.sign(aside) * pull.dot(STREAM_AXIS)).toBeGreaterThan(0.2);
  });

  test('a spill whirls for twelve seconds, and the sixth pushes the first out', () => {
    const middle = terrain.surfacePoint(STREAM_AXIS, 1);
    for (let burst = 0; burst < 6; burst++) {
      const position = (burst < 5 ? middle.clone().negate() : middle).toArray();
      circulation.event({ type: 'traffic-ruptured', position });
    }
    const beside = middle.clone().setY(3);
    expect(circulation.spills.map(({ id }) => id.at(-1)).join('')).toBe('23456');
    expect(circulation.acceleration(beside, STILL, 1, { kind: 'projectile' }).length()).toBeCloseTo(7);
    const onTank = circulation.acceleration(beside, new Vector3(0, 300, 0), 1, { kind: 'tank' });
    expect([onTank.length(), onTank.y], 'it slows a tank down').toEqual([expect.closeTo(65), expect.closeTo(-65, 0)]);
    expect(circulation.acceleration(beside, STILL, 12, { kind: 'projectile' }).length()).toBe(0);
  });
});

describe('the carriers', () => {
  function line() {
    const world = barePlanet();
    const traffic = new CellPlanetTraffic(world, { limit: 2, startPhase: 0.8 });
    const pass = (seconds: number): void => {
      for (let step = 0; step < seconds / STEP; step++) {
        world.physics.step(STEP);
        traffic.postStep();
      }
    };
    return { world, traffic, pass };
  }

  test('go where they were foreseen, 24 m up, and wait out a pause', () => {
    const { world, traffic, pass } = line();
    const { id, body } = traffic.entities[0]!;
    const foreseen = traffic.predict(id, 2)!.position;
    pass(1);
    world.ctx.isPaused = true;
    expect(traffic.entities[0]!.hit(10)).toBe(false);
    pass(1);
    world.ctx.isPaused = false;
    pass(1);
    expect(foreseen.distanceTo(body.position)).toBeLessThan(0.01);
    expect(foreseen.length() - world.radius - world.terrain.h(foreseen)).toBeCloseTo(24);
  });

  test('a falling ball bursts the carrier that it strikes, which stops before it spills', () => {
    const { world, traffic, pass } = line();
    const [first, second] = traffic.entities;
    first!.hit(124);
    expect(traffic.predict(first!.id)).toBeNull();
    traffic.postStep();
    const { position, normal, velocity } = traffic.predict(second!.id)!;
    const { body } = traffic.cargo[0]!;
    body.position.set(...position.addScaledVector(normal, 4).toArray());
    body.velocity.set(...velocity.addScaledVector(normal, -20).toArray());
    pass(0.2);

    expect(world.eventsOf('traffic-cargo-impact')).toMatchObject([{ damage: 186, hitTargetId: second!.id }]);
    const blame = { cause: 'cargo-impact', causeId: 'cargo-impact-1', sourceCargoId: 'vesicle-carrier-1-cargo-1' };
    expect(world.eventsOf('traffic-ruptured')[1]).toMatchObject(blame);
    expect(traffic.cargo[3]!.body.velocity.length()).toBeLessThan(3);
    // It rolls as it goes.
    pass(1);
    const { group, body: rolling } = traffic.cargo[1]!;
    expect(group.quaternion.angleTo(new Quaternion().copy(rolling.quaternion))).toBeCloseTo(0);
    expect(group.position.distanceTo(rolling.position)).toBeCloseTo(0);
  });
});
