import { expect, test } from 'vitest';
import { worldProfile } from '../../../../src/catalogues/maps';
import type { WorldRoad } from '../../../../src/engine/contracts/flat-terrain';
import { FlatLand } from '../../../../src/engine/flat-world/ground/flat-land';
import { DirtRoads } from '../../../../src/engine/flat-world/sites/dirt-roads';
import { gradeTerrain } from '../../../../src/engine/flat-world/sites/terrain-grading';
import { WorldPlaces } from '../../../../src/engine/flat-world/sites/world-places';
import { ValueNoise } from '../../../../src/math/noise';

const groundOf = (map: 'classic' | 'wide') =>
  new FlatLand({ profile: worldProfile(map), seed: 5, noise: new ValueNoise(80), puddles: [] });

test('grading levels a place, blends it in and spares the railway', () => {
  const ground = groundOf('classic');
  gradeTerrain(ground, new WorldPlaces(), 60, 150, 12, 10, { feather: 10 });
  expect([ground.terrainHeight(60, 150), ground.terrainHeight(65, 145)]).toEqual([12, 12]);
  expect(ground.baselineHeights).toEqual(ground.heights);
  const before = ground.heights.slice();
  gradeTerrain(ground, new WorldPlaces(), -75, 100, 40, 10);
  const moved = [...ground.heights.keys()].filter((node) => ground.heights[node] !== before[node]);
  // The rails lie at x = −92.
  expect(Math.min(...moved.map((node) => (node % 97) * 5 - 240))).toBe(-70);
});

test("a crossing's pad is long and narrow, and leaves low and reserved ground alone", () => {
  const ground = groundOf('classic');
  ground.reshape(0, 0, 240, (x) => (x > 15 ? 1 : 9));
  const places = new WorldPlaces();
  places.reserve({ x: -20, z: 0, r: 3 });
  gradeTerrain(ground, places, 0, 0, 15, Math.hypot(40, 18), { feather: 0, overRail: true, pad: { nx: 1, nz: 0 } });
  const heights = [
    [0, 0],
    [-10, 5],
    [-20, 0],
    [-40, 0],
    [20, 0],
    [0, 20],
  ].map(([x, z]) => ground.terrainHeight(x as number, z as number));
  expect(heights).toEqual([15, 15, 9, 9, 1, 9]);
});

test('a road is found round reserved ground, reserved and painted, and survives what moves little', () => {
  const ground = groundOf('wide');
  ground.reshape(0, 0, 650, () => 8);
  ground.refresh(0, ground.segments, 0, ground.depthSegments);
  const places = new WorldPlaces();
  places.reserve({ x: -100, z: 200, r: 30 });
  const roads: WorldRoad[] = [];
  const dirtRoads = new DirtRoads(ground, places, roads);
  dirtRoads.buildRoad({ x: -200, z: 200 }, { x: 0, z: 200 });
  const [road] = roads as [WorldRoad];
  expect(road.length).toBeGreaterThan(190);
  expect(road.points.every(({ x, z }) => Math.hypot(x + 100, z - 200) >= 40)).toBe(true);
  const middle = road.points[8] as { x: number; z: number };
  expect(ground.groundFaceAt(middle.x, middle.z)).toMatchObject({ kind: 'road', name: 'УКАТАННЫЙ ГРУНТ' });
  expect(places.isFreeSpot(middle.x, middle.z, 1)).toBe(false);
  ground.refresh(0, ground.segments, 0, ground.depthSegments);
  expect(ground.groundFaceAt(middle.x, middle.z).kind).toBe('road');
  // A crater leaves none of it.
  ground.deformCrater(middle.x, middle.z, 9, 3);
  expect(ground.groundFaceAt(middle.x, middle.z).kind).not.toBe('road');
});

test('a road without a way to its end stops at an older road, or is noted as missing', () => {
  const ground = groundOf('wide');
  // An island in the east, a mainland in the west.
  ground.reshape(0, 0, 650, (x) => (x < 0 || x > 150 ? 8 : -5));
  const roads: WorldRoad[] = [];
  const dirtRoads = new DirtRoads(ground, new WorldPlaces(), roads);
  dirtRoads.buildRoad({ x: -300, z: 0 }, { x: 250, z: 0 });
  dirtRoads.buildRoad({ x: -300, z: -100 }, { x: -200, z: -100 });
  dirtRoads.buildRoad({ x: -300, z: 0 }, { x: 250, z: 0 });
  expect(roads.map((road) => road.unavailable ?? false)).toEqual([true, false, false]);
  expect(roads[0]).toEqual({ from: { x: -300, z: 0 }, to: { x: 250, z: 0 }, points: [], length: 0, unavailable: true });
  // Where that comes nearest to it.
  expect(roads[2]?.to.x).toBeLessThan(-150);
  expect(roads[2]?.to.x).toBeGreaterThan(-250);
});
