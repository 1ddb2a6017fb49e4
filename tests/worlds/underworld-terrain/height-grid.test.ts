import { Mesh, Raycaster, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { lcgRandom } from '../../../src/math/random-streams';
import { type HeightGrid, heightGridGeometry, sampleHeightGrid } from '../../../src/worlds/underworld-terrain';

const random = lcgRandom(4);
const grid: HeightGrid = { width: 12, depth: 18, half: 6, halfZ: 9, segments: 4, depthSegments: 6, cell: 3 };
const heights = Array.from({ length: 5 * 7 }, () => 6 * random());

test('cells are cut like the physics ground, with the top up', () => {
  const geometry = heightGridGeometry([0, 0, 0, 0, 0, 0, 0, 0, 0], { segments: 2, depthSegments: 2 });
  expect(geometry.getAttribute('position').count).toBe(9);
  expect([...(geometry.index?.array ?? [])].slice(0, 6)).toEqual([0, 3, 4, 0, 4, 1]);
  expect(geometry.getAttribute('normal').getY(4)).toBe(1);
});

test('a sampled height is that of the drawn ground, and finite beyond its edge', () => {
  const ground = new Mesh(heightGridGeometry(heights, grid));
  for (let sample = 0; sample < 200; sample++) {
    const x = 12 * random() - 6;
    const z = 18 * random() - 9;
    const [hit] = new Raycaster(new Vector3(x, 50, z), new Vector3(0, -1, 0)).intersectObject(ground);
    expect(sampleHeightGrid(heights, x, z, grid)).toBeCloseTo(hit?.point.y ?? Number.NaN, 5);
  }
  expect(sampleHeightGrid(heights, -6 + 3, -9 + 6, grid)).toBe(heights[2 * 5 + 1]);
  expect(sampleHeightGrid(heights, 26, 40, grid)).toBe(heights.at(-1));
});
