import { expect, test } from 'vitest';
import { lcgRandom } from '../../src/math/random-streams';
import { cellKey, visitCells } from '../../src/math/space-cells';

test('whatever lies in a box is found in one of the cells that are visited for it', () => {
  const random = lcgRandom(4);
  const min = { x: -70, y: -40, z: 30 };
  const size = { x: 25, y: 60, z: 90 };
  const visited = new Set<number>();
  visitCells(min, { x: min.x + size.x, y: min.y + size.y, z: min.z + size.z }, 5, 16, (key) => visited.add(key));
  const within = (from: number, way: number): number => from - 5 + random() * (way + 10);
  for (let count = 0; count < 500; count++) {
    const point = { x: within(min.x, size.x), y: within(min.y, size.y), z: within(min.z, size.z) };
    expect(visited.has(cellKey(point, 16))).toBe(true);
  }
  expect(visited.has(cellKey({ x: 40, y: -40, z: 30 }, 16))).toBe(false);
});
