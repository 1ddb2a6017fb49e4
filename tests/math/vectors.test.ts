import { expect, test } from 'vitest';
import { areCloserThan } from '../../src/math/vectors';

test('what is closer than so many metres is told by the way through space', () => {
  const [from, to] = [
    { x: 10, y: -4, z: 2 },
    { x: 13, y: 0, z: 14 },
  ];
  expect([12.9, 13.1].map((reach) => areCloserThan(from, to, reach))).toEqual([false, true]);
});
