import { type DataTexture, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { worldProfile } from '../../../../src/catalogues/maps';
import { LandMap } from '../../../../src/engine/flat-world/ground/drawing/land-map';
import { FlatLand } from '../../../../src/engine/flat-world/ground/flat-land';
import { LandSoil } from '../../../../src/engine/flat-world/scenery/land-flora/land-soil';
import { ValueNoise } from '../../../../src/math/noise';

const TO_SUN = new Vector3(134, 88, 76);

function land(id: 'classic' | 'wide' = 'classic') {
  return new FlatLand({ profile: worldProfile(id), seed: 5, noise: new ValueNoise(80), puddles: [] });
}

function mapOf(ground: FlatLand): LandMap {
  const map = new LandMap(ground, TO_SUN);
  map.takeAll();
  return map;
}

/** The texel that the shader reads for a grid point, in shares of 1. */
function read({ frame }: LandMap, { image }: DataTexture, x: number, z: number): number[] {
  const column = Math.floor((x * frame.x + frame.z) * image.width);
  const texel = 4 * (Math.floor((z * frame.y + frame.w) * image.height) * image.width + column);
  return [...(image.data as Uint8Array).slice(texel, texel + 4)].map((byte) => byte / 255);
}

test('a road has an edge of its own over the colour of the ground beside it', () => {
  const ground = land();
  const plain = mapOf(ground);
  ground.faces.pave(ground.groundFaceAt(101, 101).face);
  const paved = mapOf(ground);
  const [red, green, blue] = read(plain, plain.paint, 100, 100).map((share) => expect.closeTo(share, 1));
  expect(read(paved, paved.paint, 100, 100)).toEqual([red, green, blue, expect.closeTo(1 / 6, 2)]);
  expect(read(paved, paved.paint, 95, 100)[3]).toBe(0);
  // A road that covers most of the ground round the point colours it no more.
  for (const [x, z] of [
    [99, 102],
    [101, 98],
    [99, 98],
    [98, 99],
  ] as const) {
    ground.faces.pave(ground.groundFaceAt(x, z).face);
  }
  const crossing = mapOf(ground);
  expect(read(crossing, crossing.paint, 100, 100)).toEqual([red, green, blue, expect.closeTo(5 / 6, 2)]);
});

test('after a crater it shows what a map made anew would show', () => {
  const ground = land();
  const map = mapOf(ground);
  ground.followers.landMap = map;
  const sent = () => [map.paint, map.cover, map.form].map(({ version }) => version);
  const before = sent();
  ground.deformCrater(100, 100, 9, 1.5);
  expect(sent()).toEqual(before.map((version) => version + 1));
  expect(read(map, map.cover, 100, 100)[3]).toBe(1);
  const anew = mapOf(ground);
  for (const layer of ['paint', 'cover'] as const) expect(map[layer].image.data).toEqual(anew[layer].image.data);
  expect(read(map, map.form, 105, 100)).toEqual(read(anew, anew.form, 105, 100));
});

test('a hill shades the land away from the sun', () => {
  const ground = land();
  ground.heights.fill(5);
  ground.reshape(0, 0, 10, () => 45);
  const map = mapOf(ground);
  expect(read(map, map.form, -35, -20)[2]).toBe(0);
  expect(read(map, map.form, 35, 20)[2]).toBe(1);
  expect(read(map, map.form, -105, -60)[2]).toBe(1);
});

test('snow lies in the arctic, and not in the desert, and whatever grows knows it', () => {
  const ground = land('wide');
  const map = mapOf(ground);
  expect([-200, 200].map((x) => read(map, map.cover, x, -300)[0])).toEqual([1, 0]);
  const soil = new LandSoil(ground, map);
  const found = [-200, 200].map((x) => {
    soil.moveTo(x, -300);
    return [soil.snow > 0.9, soil.green > 0.5, soil.desert > 0.1];
  });
  expect(found).toEqual([
    [true, false, false],
    [false, false, true],
  ]);
  // Up to the snow line of the southern mountains meadows are green, and not a step farther.
  let green = 0;
  for (let spot = 0; spot < 200 * 60; spot++) {
    soil.moveTo(5 * (spot % 200) - 498, 5 * Math.floor(spot / 200) + 347);
    green = Math.max(green, soil.snow > 0 ? soil.green + soil.snow : 0);
  }
  expect(green).toBeGreaterThan(0.9);
  expect(green).toBeLessThanOrEqual(1);
});
