import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import {
  findRockslideSite,
  mountainRockslideSite,
  type RockslideMap,
  rockslideFootprint,
} from '../../../../src/engine/structures/set-pieces/rockslide/rockslide-site';
import { findYardSite } from '../../../../src/engine/structures/set-pieces/yard/yard-site';

/** A free map with the straight railway. */
const open = {
  ...{ half: 240, halfZ: 240, player: { x: 0, z: 0 } },
  railDistance: (x: number) => Math.abs(x + 92),
  free: () => true,
};

/** Ground of one slope (metres per metre) that rises towards −x, unless told otherwise. */
function land(slope: number, ground = (x: number, _z: number): number => 25 - slope * x): RockslideMap {
  const normal = new Vector3(slope, 1, 0).normalize();
  return { ...open, height: ground, normal: () => normal, yard: { x: 0, z: 60 } };
}

test('a rockslide stands across a free hillside, its foot above the ground', () => {
  const site = findRockslideSite(land(0.2));
  if (!site) throw new Error('no site');
  expect(site.down.x).toBeCloseTo(1);
  expect(site.yaw).toBeCloseTo(-Math.PI / 2);
  // The lower edge lies 6 m downhill, where the ground is 1.2 m lower; the ramp rises faster than the hill.
  expect(site.y).toBeCloseTo(25 - 0.2 * (site.x + 6) + 0.12);
  for (const { x, z, r } of rockslideFootprint(site)) expect(Math.hypot(x, z)).toBeGreaterThan(r + 26);

  expect(mountainRockslideSite({ x: 0, z: 0 }, land(0.2)).yaw).toBeCloseTo(-Math.PI / 2);

  const steep = (_x: number, z: number) => 25 - 0.7 * z;
  const onSteep = findRockslideSite({ ...land(0.7, steep), normal: () => new Vector3(0, 1, 0.7).normalize() });
  const uphill = steep(0, (onSteep?.z ?? 0) - 6);
  expect(onSteep?.y).toBeCloseTo(uphill - 6 + 0.12);
});

test('flat land has a rockslide too, water and taken ground have none', () => {
  expect(findRockslideSite(land(0))).toMatchObject({ y: 25.12 });
  expect(findRockslideSite({ ...land(0), free: () => false })).toBeUndefined();
  expect(findRockslideSite(land(0, () => 0.5))).toBeUndefined();
});

test('the yard takes even ground before near ground', () => {
  const ground = (x: number) => (x > 100 ? 10 : 10 + 5 * Math.sin(x / 8));
  const map = { ...open, height: ground, normal: () => new Vector3(0, 1, 0) };
  const site = findYardSite(map);
  expect(site).toMatchObject({ tier: 0, spread: 0, z: 0 });
  expect(site?.x).toBeGreaterThan(100);
  expect(findYardSite({ ...map, free: () => false })).toBeUndefined();
});
