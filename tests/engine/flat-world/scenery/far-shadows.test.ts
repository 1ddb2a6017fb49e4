import { Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { ShadeMap } from '../../../../src/engine/flat-world/ground/drawing/shade-map';
import { FarShadows } from '../../../../src/engine/flat-world/scenery/far-shadows';
import { buildTower } from '../../../../src/engine/structures/buildings/tower-builder';
import { woodland } from './woodland';

const emptyMap = () => new ShadeMap({ half: 100, halfZ: 100, terrainHeight: () => 0 }, new Vector3(134, 88, 76));
const shadesOf = ({ texture }: ShadeMap) => texture.image.data as Uint8Array;

/** How much of the sun is kept off a place, 0 to 1. */
function shadowAt(map: ShadeMap, x: number, z: number): number {
  const { width } = map.texture.image;
  const texel = (place: number) => Math.floor(((place + 100) / 200) * width);
  return shadesOf(map)[2 * (texel(z) * width + texel(x))]! / 255;
}

const oak = { species: 'oak', random: () => 0.6 } as const;

test('a crown throws its shadow away from the sun, also at the edge of the map', () => {
  const { plant } = woodland();
  const map = emptyMap();
  new FarShadows(map, [plant(0, 0, false, oak), plant(-95, 50, false, oak)]).update();
  expect([shadowAt(map, -12, -7), shadowAt(map, 12, 7)]).toEqual([1, 0]);
  // What leaves the map in the west doesn't come back in the east.
  expect(shadowAt(map, 93, 42)).toBe(0);
  const evening = emptyMap();
  evening.moveSun(new Vector3(-134, 88, -76));
  new FarShadows(evening, [plant(0, 0, false, oak)]).update();
  expect([shadowAt(evening, -12, -7), shadowAt(evening, 12, 7)]).toEqual([0, 1]);
});

test('what falls or moves takes its shade with it, and leaves that of its neighbours', () => {
  const { plant, context } = woodland();
  const [felled, spared] = [plant(0, 0, false, oak), plant(3, 2, false, oak)];
  const tower = buildTower(context, { x: 8, y: 0, z: 0 });
  const map = emptyMap();
  const shadows = new FarShadows(map, [felled, spared, tower]);
  shadows.update();
  const { version } = map.texture;
  shadows.update();
  expect(map.texture.version).toBe(version);

  felled.fall(new Vector3(1, 0, 0));
  tower.moveTo({ x: 8, y: 5, z: 0 }, new Quaternion());
  shadows.update();
  const alone = emptyMap();
  new FarShadows(alone, [spared]).update();
  expect(Buffer.compare(shadesOf(map), shadesOf(alone))).toBe(0);

  // A ruin has no more shade than is left of it.
  const ruin = emptyMap();
  const high = buildTower(context, { x: -40, y: 0, z: 0 });
  const outline = new FarShadows(ruin, [high]);
  const shaded = (): number => {
    outline.update();
    return shadesOf(ruin).reduce((sum, shade) => sum + shade, 0);
  };
  const whole = shaded();
  for (const { id, m } of [...high.parts.values()]) if (m.position.y > 3) high.release(id);
  expect(shaded()).toBeLessThan(0.6 * whole);

  // It is seen to go where nobody else's shade is drawn anew beside it.
  const meadow = emptyMap();
  const view = new FarShadows(meadow, [spared]);
  view.update();
  const sent = meadow.texture.version;
  spared.fall(new Vector3(1, 0, 0));
  view.update();
  expect(meadow.texture.version).toBeGreaterThan(sent);
});
