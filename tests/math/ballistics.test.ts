import { expect, test } from 'vitest';
import { aimDirection, ballisticElevation, ballisticStep } from '../../src/math/ballistics';

test('a round launched at the found elevation meets its target', () => {
  const elevation = ballisticElevation(180, 12, 70) ?? Number.NaN;
  const direction = aimDirection(Math.PI / 2, elevation, { x: 0, y: 0, z: 0 });
  const velocity = { x: direction.x * 70, y: direction.y * 70, z: direction.z * 70 };
  const position = { x: 0, y: 0, z: 0 };
  ballisticStep(position, velocity, 180 / velocity.x);
  expect(position.x).toBeCloseTo(180, 6);
  expect(position.y).toBeCloseTo(12, 6);
  expect(ballisticElevation(5000, 0, 70)).toBeUndefined();
});
