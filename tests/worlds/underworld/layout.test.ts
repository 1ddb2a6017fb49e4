import type { Mesh } from 'three';
import { expect, test } from 'vitest';
import { mergeWorldSize } from '../../../src/catalogues/maps';
import { lcgRandom } from '../../../src/math/random-streams';
import { buildLitPath } from '../../../src/worlds/underworld/cavern/lit-path';
import { CAUSEWAY_HALF_WIDTH } from '../../../src/worlds/underworld/foundry/lava-cooling';
import { generateUnderworldLayout } from '../../../src/worlds/underworld/layout/underworld-layout';
import { lessThan, moreThan } from '../../play/limits';

const layoutOf = (seed: number) => generateUnderworldLayout(seed, mergeWorldSize());

test.each([0, 7, 2 ** 31 + 5])('seed %i takes its 45 draws in their order', (seed) => {
  const draws = Array.from({ length: 45 }, lcgRandom(seed ^ 1942983077));
  const layout = layoutOf(seed);
  expect(layout.seed).toBe(seed);
  expect(layout.dock).toEqual({ x: draws[0]! < 0.5 ? -75 : 75, z: 81 + 12 * draws[1]! });
  expect(layout.wrecks[2]!.yaw).toBeCloseTo(1.4 + 0.6 * draws[17]!);
  expect(layout.creatures[10]).toMatchObject({ type: 'brute', id: 10, x: -14 + 28 * draws[38]! });
  expect(layout.mechanisms[2]!.z).toBeCloseTo(24 + (layout.channel - 31) * draws[44]!);
  expect(layout.shaft).toEqual({ x: 0, z: -103, radius: 28, roofY: 260, exitY: 302 });
});

test('the channel crosses everything, and the rock ring leaves four corridors', () => {
  const { rawHeight, channel, channelWidth, caveRadii } = layoutOf(7);
  for (const x of [-499, -120, 0, 300]) expect(rawHeight(x, channel + channelWidth / 2)).toBe(-10);
  expect([rawHeight(120, 0), rawHeight(0, -108), rawHeight(0, -caveRadii.z - 40)]).toEqual([-8, 0, 0]);
  const outside = (angle: number) =>
    rawHeight(1.3 * caveRadii.x * Math.cos(angle), 1.3 * caveRadii.z * Math.sin(angle));
  for (let quarter = 0; quarter < 4; quarter++) {
    const corridor = ((4.5 + 8 * quarter) * Math.PI) / 16 - Math.PI / 2;
    expect(outside(corridor)).toBeLessThanOrEqual(12);
    expect(outside(corridor + 0.4)).toBeGreaterThanOrEqual(160);
  }
});

test.each([7, 60817, 99127])('cave %i: lamps flank the causeway, and none stands where the lava stays hot', (seed) => {
  const layout = layoutOf(seed);
  const lamps = buildLitPath(layout).children.find(({ castShadow }) => !castShadow) as Mesh;
  const corners = lamps.geometry.getAttribute('position');
  const atLava: number[] = [];
  for (let corner = 0; corner < corners.count; corner++)
    if (corners.getZ(corner) > layout.channel - 15) atLava.push(corners.getX(corner));
  expect([Math.min(...atLava), Math.max(...atLava)]).toEqual([lessThan(0), moreThan(0)]);
  expect(Math.max(...atLava.map(Math.abs))).toBeLessThan(CAUSEWAY_HALF_WIDTH);
});

test('the grid height is cut along the diagonal and clamped at the edge', () => {
  const { height, rawHeight } = layoutOf(7);
  const [a, b, c, d] = [rawHeight(340, 2), rawHeight(344, 2), rawHeight(340, 6), rawHeight(344, 6)];
  expect(height(341, 5)).toBeCloseTo(a + 0.75 * (c - a) + 0.25 * (d - c), 9);
  expect(height(343, 3)).toBeCloseTo(a + 0.75 * (b - a) + 0.25 * (d - b), 9);
  expect(height(9000, -9000)).toBe(rawHeight(500, -650));
});
