import { DataUtils, Raycaster, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { worldProfile } from '../../../../src/catalogues/maps';
import { WaterBed } from '../../../../src/engine/flat-world/ground/water/water-bed';
import { WaterSheet } from '../../../../src/engine/flat-world/ground/water/water-sheet';
import { createWaterMaterial } from '../../../../src/engine/flat-world/ground/water/water-surface';
import { compileShader } from '../../../play/compiled-shaders';

const basin = () => ({
  ...{ half: 10, halfZ: 5, segments: 4, depthSegments: 2, cell: 5 },
  heights: new Float32Array(15).fill(90),
  baselineHeights: new Float32Array(15),
});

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

test('the sea runs dry round the place that is opened', () => {
  const { material, drain } = createWaterMaterial(basin(), { level: 2 });
  const { waterDrain } = compileShader(material).uniforms;
  drain(30, -40, 0.5, 60);
  expect(waterDrain!.value.toArray()).toEqual([30, -40, 0.5, 60]);
});

test('the sheet reaches beyond the map on all sides', () => {
  const { mesh: plane } = new WaterSheet(
    worldProfile('wide'),
    createWaterMaterial(basin(), { level: 2 }).material,
    basin(),
  );
  plane.geometry.computeBoundingBox();
  expect(plane.geometry.boundingBox?.min.toArray()).toEqual([-1200, expect.closeTo(0, 9), -1560]);
  expect(plane.geometry.boundingBox?.max.toArray()).toEqual([1200, expect.closeTo(0, 9), 1560]);
});

test('the sheet does not run under the land, and fills a crater that reaches below it', () => {
  const profile = worldProfile('wide');
  const [segments, depthSegments] = [200, 260];
  const heights = new Float32Array((segments + 1) * (depthSegments + 1)).fill(9);
  const size = { half: profile.width / 2, halfZ: profile.depth / 2, segments, depthSegments };
  const ground = { ...basin(), ...size, heights };
  const sheet = new WaterSheet(profile, createWaterMaterial(ground, { level: 2 }).material, ground);
  const isShownAt = (x: number, z: number) => {
    sheet.mesh.updateMatrixWorld();
    return new Raycaster(new Vector3(x, 50, z), new Vector3(0, -1, 0)).intersectObject(sheet.mesh).length > 0;
  };
  expect([isShownAt(101, 203), isShownAt(0.5 * profile.width + 30, 3)]).toEqual([false, true]);
  const [column, row] = [(101 / profile.width + 0.5) * segments, (203 / profile.depth + 0.5) * depthSegments].map(
    Math.round,
  );
  heights[row! * (segments + 1) + column!] = -1;
  sheet.changed(column!, column!, row!, row!);
  expect([isShownAt(101, 203), isShownAt(-101, 203)]).toEqual([true, false]);
});
