import { expect, test } from 'vitest';
import { pushBounded } from '../../src/math/lists';

test('a ring keeps the latest entries', () => {
  const fires = ['a', 'b', 'c'];
  expect(pushBounded(fires, 'd', 3)).toBe('d');
  expect(fires).toEqual(['b', 'c', 'd']);
});
