import { expect, test } from 'vitest';
import { GameplayRandom, lcgRandom, positionRandom, xorshift32 } from '../../src/math/random-streams';

test('the streams give the published values', () => {
  const zero = lcgRandom(0);
  expect(zero()).toBeCloseTo(0.236068, 6);
  expect(zero()).toBeCloseTo(0.2785669, 6);
  const shifted = xorshift32(0);
  expect([shifted(), shifted()].map((share) => share * 4294967296)).toEqual([270369, 67634689]);
  expect(positionRandom(7, 0.01, 0, 3)()).toBe(positionRandom(7, 0, 0, 3)());
});

test('the gameplay stream repeats for a seed, counts its draws and takes 0 as 1', () => {
  const [a, b] = [new GameplayRandom(0), new GameplayRandom(1)];
  expect([a.next(), a.int(1, 6), a.range(5, 9)]).toEqual([b.next(), b.int(1, 6), b.range(5, 9)]);
  expect(a.draws).toBe(3);
  expect(new Set(Array.from({ length: 50 }, () => a.int(3, 5)))).toEqual(new Set([3, 4, 5]));
  // The first value of Mulberry32 started at 1.
  expect(new GameplayRandom(1).next()).toBeCloseTo(0.6270739405881613, 12);
});
