import { DataUtils } from 'three';
import { expect, test } from 'vitest';
import { worldProfile } from '../../../../src/catalogues/maps';
import { WaterBed } from '../../../../src/engine/flat-world/ground/water/water-bed';
import { createWaterMaterial, createWaterPlane } from '../../../../src/engine/flat-world/ground/water/water-surface';

const basin = () => ({ half: 10, halfZ: 5, segments: 4, depthSegments: 2, heights: new Float32Array(15).fill(90) });

test('the water knows the ground beneath it, also after a crater', () => {
  const grid = basin();
  const bed = new WaterBed(grid);
  const { version } = bed.texture;
  bed.changed(0, 4, 0, 2);
  expect(bed.texture.version).toBe(version);
  // The point (5, 0) m: column 3 of 5, row 1 of 3.
  grid.heights[8] = -2.5;
  bed.changed(3, 3, 1, 1);
  expect(bed.texture.version).toBe(version + 1);
  const { x, y, z, w } = bed.frame;
  const [column, row] = [Math.floor((5 * x + z) * 5), Math.floor((0 * y + w) * 3)];
  const data = bed.texture.image.data as Uint16Array;
  expect(DataUtils.fromHalfFloat(data[row * 5 + column]!)).toBe(-2.5);
});

test('the sheet reaches beyond the map on all sides', () => {
  const plane = createWaterPlane(worldProfile('wide'), createWaterMaterial(basin(), { level: 2 }).material);
  plane.geometry.computeBoundingBox();
  expect(plane.geometry.boundingBox?.min.toArray()).toEqual([-1200, expect.closeTo(0, 9), -1560]);
  expect(plane.geometry.boundingBox?.max.toArray()).toEqual([1200, expect.closeTo(0, 9), 1560]);
});
