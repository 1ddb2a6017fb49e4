import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { OriginalWorldChart } from '../../../../src/engine/flat-world/ground/original-world-chart';

const chart = new OriginalWorldChart({ center: { x: 3, y: 4, z: 5 } });

test('every place of the map is found again on the sphere', () => {
  for (const [x, z] of [
    [0, 0],
    [500, 650],
    [-310, 20],
    [0, -640],
    [700, 900],
  ] as const) {
    const place = chart.fromWorld(chart.point(x, z, 7));
    expect(place.x).toBeCloseTo(x, 6);
    expect(place.z).toBeCloseTo(z, 6);
    expect(place.rho).toBeCloseTo(Math.hypot(x, z), 6);
    expect(place.inside).toBe(Math.abs(x) <= 500);
  }
  expect(chart.coordinates(chart.direction(500.1, 0)).outside).toBeCloseTo(0.1, 6);
  expect(chart.coordinates({ x: 0, y: -1, z: 0 })).toMatchObject({ singular: true, x: null, rho: Math.PI * 520 });
});

test('headings stay at right angles to the ground and turn like on the flat map', () => {
  expect(chart.heading(0, 0, Math.PI / 2).distanceTo(new Vector3(1, 0, 0))).toBeLessThan(1e-6);
  const { position, up, forward, right, quaternion } = chart.frame(420, -510, 2, 0.7);
  expect(position.distanceTo(chart.center)).toBeCloseTo(522, 6);
  expect([up.dot(forward), up.dot(right), forward.dot(right)].map((dot) => Math.abs(dot) < 1e-9)).toEqual([
    true,
    true,
    true,
  ]);
  expect(new Vector3(0, 0, 1).applyQuaternion(quaternion).distanceTo(forward)).toBeLessThan(1e-6);
  expect(chart.state().cornerTangentialScale).toBeCloseTo(0.6341, 4);
});

test.each([0, 0.7, 2.5, -1.2])(
  'what lies before a house on the flat map lies before it on the sphere (yaw %f)',
  (yaw) => {
    const { position, forward } = chart.frame(210, -330, 2, yaw);
    const garden = chart.point(210 + 3 * Math.sin(yaw), -330 + 3 * Math.cos(yaw), 2);
    expect(garden.sub(position).angleTo(forward)).toBeLessThan(0.01);
  },
);

test.each([
  { input: { radius: 0 }, complaint: 'Invalid original-world chart dimensions' },
  { input: { forward: { x: 0, y: 1, z: 0 } }, complaint: 'Chart forward must be tangent to its origin' },
  { input: { width: 3000, depth: 3000 }, complaint: 'Original map and seam buffer must not reach the chart antipode' },
])('$complaint', ({ input, complaint }) => {
  expect(() => new OriginalWorldChart(input)).toThrow(complaint);
});

test('no place of the map lies beyond the antipode', () => {
  expect(() => chart.direction(0, 1700)).toThrow('Source coordinate reaches the chart antipode');
});
