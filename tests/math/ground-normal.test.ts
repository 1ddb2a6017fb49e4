import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { groundNormal } from '../../src/math/ground-normal';

test('the normal of a slope leans away from where it rises', () => {
  const height = (x: number, z: number): number => 2 * x - 3 * z;
  const normal = groundNormal(height, new Vector3(5, 0, 7), 0.5, new Vector3());
  expect(normal.angleTo(new Vector3(-2, 1, 3))).toBeLessThan(1e-6);
  expect(normal.length()).toBeCloseTo(1);
});
