import { expect, test } from 'vitest';
import { placeChainSites } from '../../../../src/engine/structures/buildings/chain-site-search';
import { placeLandmarkSites } from '../../../../src/engine/structures/sites/landmark-search';
import { findRailCrossings } from '../../../../src/engine/structures/sites/rail-crossings';
import { findRoadPath } from '../../../../src/engine/structures/sites/road-path';

/** Ground where every place is free until somebody reserves it. */
function emptyMap(half: number, halfZ: number, height: (x: number, z: number) => number = () => 10) {
  const taken: { x: number; z: number; r: number }[] = [];
  return {
    taken,
    half,
    halfZ,
    height,
    free: (x: number, z: number, r: number) => taken.every((disc) => Math.hypot(disc.x - x, disc.z - z) >= disc.r + r),
    reserve: (x: number, z: number, r: number) => void taken.push({ x, z, r }),
    railDistance: (x: number) => Math.abs(x + 92),
  };
}

test('chain sites keep off water, slopes, the railway and one another', () => {
  const map = emptyMap(240, 240);
  const spots = placeChainSites(map);
  expect(spots.map(({ id }) => id)).toEqual(['sawmill', 'watergarden', 'giantyard']);
  expect(map.taken.map(({ r }) => r)).toEqual([26, 26, 26]);
  expect(placeChainSites(emptyMap(240, 240, (x) => (x > 0 ? 1 : 10))).every(({ x }) => x <= 17)).toBe(true);
  expect(placeChainSites(emptyMap(240, 240, () => 60))).toEqual([]);
});

test('the giant lives in the desert of the wide map, unless it is much too far away', () => {
  const giant = (desert: (x: number) => boolean) =>
    placeChainSites({ ...emptyMap(500, 650), climate: (x) => (desert(x) ? 'desert' : 'taiga') })[2];
  expect(giant((x) => x < 60)?.x).toBeLessThan(60);
  expect(giant((x) => x < -420)?.x).toBeGreaterThan(200);
});

test('landmarks of the wide map find a place each, on rough ground a levelled one', () => {
  expect(placeLandmarkSites(emptyMap(240, 240))).toEqual([]);
  const wide = emptyMap(500, 650);
  const sites = placeLandmarkSites(wide);
  expect(sites.map(({ id, graded }) => [id, graded])).toEqual(
    ['hangar', 'oil', 'grove', 'radar', 'radio', 'radio2'].map((id) => [id, undefined]),
  );
  expect(sites.every(({ x, r }) => Math.abs(x + 92) >= r + 22)).toBe(true);
  // Or houses and trees would stand in them.
  expect(wide.taken.map(({ x, z }) => [x, z])).toEqual(sites.map(({ x, z }) => [x, z]));

  const marsh = emptyMap(500, 650, () => -5);
  expect(placeLandmarkSites(marsh).map(({ y, graded }) => [y, graded])).toEqual(Array(6).fill([8, true]));
  expect(() => placeLandmarkSites({ ...marsh, railDistance: undefined })).toThrow('Нет безопасного места для hangar');
});

test('a road goes round steep hills and water, or not at all', () => {
  const wall = (x: number, z: number) => (Math.abs(x) < 12 && z > -60 ? 30 : 10);
  const map = { half: 100, halfZ: 100, railBlocked: () => false };
  const [from, to] = [
    { x: -50, z: 0 },
    { x: 50, z: 0 },
  ];
  const straight = findRoadPath(from, to, { ...map, height: () => 10 }) ?? [];
  expect(straight.length).toBeGreaterThan(5);
  expect(straight.every(({ z }) => Math.abs(z) < 6)).toBe(true);
  const path = findRoadPath(from, to, { ...map, height: wall }) ?? [];
  expect(path[0]).toBe(from);
  expect(Math.min(...path.map(({ z }) => z))).toBeLessThan(-60);
  expect(findRoadPath(from, to, { ...map, height: (x) => (Math.abs(x) < 4 ? 2 : 10) })).toBeUndefined();
  expect(findRoadPath(from, { x: -45, z: 5 }, { ...map, height: wall })).toHaveLength(2);
});

test('roads cross the railway where the ground is level with it, 60 m apart at least', () => {
  const line = { railX: -92, railHeight: () => 10, halfDepth: 240, height: () => 9 };
  expect(findRailCrossings(line).map(({ z, y, nx, nz }) => [z, y, nx, nz + 0])).toEqual(
    [-185, -121, -57, 7, 71, 135].map((z) => [z, 10.1, 1, 0]),
  );
  expect(findRailCrossings({ ...line, height: () => 7 })).toEqual([]);

  const route = { length: 400, at: (s: number) => ({ x: s, y: 10, z: 0, s, tx: 1, tz: 0, grade: 0 }) };
  const onRoute = { ...line, route, clear: (x: number) => x > 45 };
  expect(findRailCrossings(onRoute).map(({ x }) => x)).toEqual([52, 140, 240, 340]);
});
