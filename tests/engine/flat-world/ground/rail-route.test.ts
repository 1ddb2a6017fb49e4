import { expect, test } from 'vitest';
import { worldProfile } from '../../../../src/catalogues/maps';
import { buildRailRoute, type RailRoute } from '../../../../src/engine/flat-world/ground/rail/rail-route';

const hills = (x: number, z: number) => 15 + 20 * Math.sin(x / 40) * Math.cos(z / 30);
const route = buildRailRoute(worldProfile('wide'), hills) as RailRoute;

test('only the wide map has a ring', () => {
  expect(buildRailRoute(worldProfile('classic'), hills)).toBeUndefined();
  expect(route.points).toHaveLength(760);
});

test('the ring closes, is evenly divided and never steeper than a train can climb', () => {
  const step = route.length / 760;
  for (const { s, length } of route.points) {
    expect(Math.abs(length - step)).toBeLessThan(0.05 * step);
    expect(Math.abs(route.at(s).grade)).toBeLessThanOrEqual(0.0751);
  }
  expect(route.at(route.length)).toEqual(route.at(0));
  const before = route.at(-1);
  expect(Math.hypot(before.x - route.at(0).x, before.z - route.at(0).z)).toBeCloseTo(1, 6);
});

test('the nearest place is the one that a search of the whole ring finds', () => {
  const places = Array.from({ length: Math.ceil(route.length * 2) }, (_, index) => route.at(index / 2));
  for (let probe = 0; probe < 200; probe++) {
    const [x, z] = [500 * Math.sin(probe * 1.7), 640 * Math.sin(probe * 2.3)];
    const best = places.reduce((least, place) => Math.min(least, Math.hypot(place.x - x, place.z - z)), 1e9);
    const found = route.nearest(x, z);
    expect(found?.distance).toBeLessThanOrEqual(best);
    expect(found?.distance).toBeGreaterThan(best - 0.5);
    expect(route.nearest(x, z, best - 1)).toBeUndefined();
  }
});
