import { expect, test } from 'vitest';
import { CapturedTerrain, type TerrainSource } from '../../../../src/engine/flat-world/capture/captured-terrain';
import { smallGround } from './small-map';

test('the ground reads as it was, and copies of it are the reader’s own', () => {
  const terrain = new CapturedTerrain({
    ...smallGround,
    baselineHeights: [9, 9, 9, 9, 9, 9],
    groundKinds: [0, 9, 2, 7],
    groundProperties: [1, 0, 0.5, 0.25, 1, 0, 1, 0],
    groundKindNames: ['grass', 'sand', 'rock'],
  });
  // At the grid's points, in the middle of a cell, where its triangles meet, and beyond the edge.
  const places = [
    [-5, -2.5],
    [0, 2.5],
    [2.5, 0],
    [-4, -1.5],
    [99, 99],
  ] as const;
  expect(places.map(([x, z]) => terrain.sampleHeight(x, z))).toEqual([0, 4, 3, expect.closeTo(0.8), 5]);
  expect(terrain.sampleBaseline(1, 1)).toBe(9);
  const normal = terrain.normalAt(0, 0);
  expect([normal[0] / normal[1], normal[2] / normal[1]]).toEqual([expect.closeTo(-0.2), expect.closeTo(-0.6)]);

  expect([terrain.sampleColor(-4, 1), terrain.sampleColor(4, -1)]).toEqual([
    [0, 0, 0],
    [0.75, 0, 0],
  ]);
  expect(terrain.sampleGround(-1, -2)).toEqual({ face: 1, kind: 'sand', disturbed: true, grip: 0.5, drag: 0.25 });
  expect(terrain.sampleGround(4, -1).kind).toBe(7);

  const { hash } = terrain;
  const copy = terrain.copyHeights();
  copy.fill(50);
  expect([terrain.sampleHeight(0, 2.5), terrain.copyHeights()[4], terrain.hash]).toEqual([4, 4, hash]);
  expect([terrain.minHeight, terrain.maxHeight, terrain.width, terrain.depth]).toEqual([0, 5, 10, 5]);
});

test.each<[string, Partial<TerrainSource>]>([
  ['Completed original-world dimensions are required', { segments: 0 }],
  ['Actual final HM/HM0 length does not match original grid', { baselineHeights: [1] }],
  ['Actual ground metadata does not match original faces', { groundKinds: [1] }],
  ['Original face color count mismatch', { faceColors: [1] }],
  ['Actual source terrain colors are required', { faceColors: undefined }],
  ['Non-finite original terrain data', { heights: [0, 0, Number.NaN, 0, 0, 0] }],
])('%s', (message, fault) => {
  expect(() => new CapturedTerrain({ ...smallGround, ...fault })).toThrow(message);
});
