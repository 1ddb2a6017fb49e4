import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { Airship } from '../../../../src/engine/structures/aircraft/airship';
import { structureYard } from '../structure-yard';

/** An airship over level ground that is steered in every step. */
function flight(z = -20) {
  const yard = structureYard();
  const site = { x: 10, y: 0, z };
  const ship = new Airship(yard.context, site, { half: 200, halfZ: 400, seed: 7 });
  const fly = (seconds: number) => {
    for (let count = 0; count < seconds * 60; count++) {
      ship.preStep(1 / 60);
      yard.step(1 / 60);
    }
  };
  const tilt = () => new Vector3(0, 1, 0).applyQuaternion(ship.g.quaternion).y;
  return { ...yard, ship, site, fly, tilt };
}

test('circles level at its height and takes its site along', () => {
  // On the long side of its map.
  const home = 250;
  const { ship, site, fly, tilt } = flight(home);
  fly(30);
  const propeller = ship.parts.get(ship.props[0]!)!.m;
  const blade = propeller.quaternion.clone();
  fly(1 / 60);
  expect(propeller.quaternion.angleTo(blade)).toBeGreaterThan(0.1);
  // They pull ahead.
  expect(Math.abs(new Vector3(0, 0, 1).applyQuaternion(propeller.quaternion).z)).toBeCloseTo(1);
  const reach: number[] = [];
  for (let part = 0; part < 12; part++) {
    fly(9);
    expect(ship.g.position.y).toBeCloseTo(48, 0);
    expect(tilt()).toBeGreaterThan(0.98);
    reach.push(Math.hypot(ship.g.position.x - 10, ship.g.position.z - home));
  }
  expect(Math.min(...reach)).toBeGreaterThan(15);
  expect(Math.max(...reach)).toBeLessThan(60);
  expect(site).toEqual({ x: ship.pos.x, y: ship.pos.y, z: ship.pos.z });
  expect(ship.snapshot()).toMatchObject({ phase: 'cruise', mass: 1300, engines: 2, envelopeHp: 180 });
});

test.each([
  { damage: 3.6, phase: 'cruise', sinks: false },
  { damage: 57.6, phase: 'leaking', sinks: false },
  { damage: 90, phase: 'falling', sinks: true },
])('$damage damage: $phase', ({ damage, phase, sinks }) => {
  const { ship, fly, tilt } = flight();
  fly(2);
  ship.hitDamage(damage);
  fly(25);
  expect(ship.phase).toBe(phase);
  expect(ship.g.position.y < 20).toBe(sinks);
  expect(tilt()).toBeGreaterThan(0.7);
});

test('without its envelope everything falls, and it pays once', () => {
  const { ship, fly, rewards, debris, scene } = flight();
  fly(1);
  // 6 m from the axis is the fabric itself, however far away the middle is.
  ship.blast(ship.g.localToWorld(new Vector3(0, 0, 19)), 8, 60, new Map());
  expect(ship.snapshot().envelopeHp).toBe(120);
  ship.hitDamage(150);
  ship.hitDamage(150);
  expect(ship.alive).toBe(false);
  expect(scene.children).not.toContain(ship.g);
  expect(rewards).toEqual([[650, 'ДИРИЖАБЛЬ / ДАЧНЫЙ АЭРОФЛОТ']]);
  expect(debris).toHaveLength(10);
  fly(12);
  expect(Math.max(...debris.map(({ m }) => m.position.y))).toBeLessThan(12);
});

test('still hovers without engines, but chases its circle no longer', () => {
  const { ship, fly } = flight();
  for (const engine of ship.engines) ship.release(engine);
  fly(20);
  expect(ship.g.position.y).toBeCloseTo(48, 0);
  expect(Math.hypot(ship.g.position.x - 10, ship.g.position.z + 20)).toBeLessThan(3);
});
