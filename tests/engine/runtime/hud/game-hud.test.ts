import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { worldProfile } from '../../../../src/catalogues/maps';
import type { PlayerRecord } from '../../../../src/engine/contracts/player-record';
import { FlatLand } from '../../../../src/engine/flat-world/ground/flat-land';
import { drawMinimapPlayer, MINIMAP_SIZE } from '../../../../src/engine/rendering/minimap-player';
import { GameHud } from '../../../../src/engine/runtime/hud/game-hud';
import { Minimap, type MinimapContext } from '../../../../src/engine/runtime/hud/minimap';
import { paintLand } from '../../../../src/engine/runtime/hud/minimap-terrain';
import { Scoreboard } from '../../../../src/engine/runtime/state/scoreboard';
import { ValueNoise } from '../../../../src/math/noise';
import { fakeHost } from '../../../play/fake-host';
import { PaintedCanvas } from '../../../play/painted-canvas';
import { expectPicture } from '../../../play/picture';
import { drawChannels } from '../../../play/shader-pictures';
import { levelTerrain } from '../../level-terrain';

const tank = {
  hp: 60,
  hpMax: 190,
  alive: true,
  reload: 0.46,
  reloadMax: 1.84,
  heavy: 3,
  heavyMax: 9,
  power: 0.75,
  elev: 0.1,
};

test('writes the page once a frame, and only after a step', () => {
  const host = fakeHost();
  const player = { ...tank } as PlayerRecord;
  let maps = 0;
  const score = Object.assign(new Scoreboard(), { score: 1234.4 });
  const hud = new GameHud(host, player, score, { draw: () => maps++, hasTankMoved: () => false } as unknown as Minimap);
  hud.draw();
  for (const foes of [3, 2]) hud.report({ wave: '4', foes, range: '120 м ±1.5' });
  hud.draw();
  hud.draw();
  expect(maps).toBe(1);
  expect(Object.fromEntries(host.page.texts)).toMatchObject({
    ...{ wave: '4', foes: '2', score: '1234', rng: '120 м ±1.5', pw: '75%', ang: '5.7°' },
  });
  expect(host.page.styles.get('rlbar transform')).toBe('scaleX(0.750)');
  expect(host.page.styles.get('hebar transform')).toBe('scaleX(0.667)');
  expect(host.page.styles.get('pwbar width')).toBe('75%');
  expect(Number.parseFloat(host.page.styles.get('hpbar width')!)).toBeCloseTo((100 * 60) / 190);
  expect(host.page.styles.get('hpbar background')).toBe('#4be08a');
  player.hp = 29;
  hud.report({ wave: '4', foes: 2 });
  hud.draw();
  expect(host.page.styles.get('hpbar background')).toBe('#ffb03a');
  expect(Number(host.page.styles.get('dmg opacity'))).toBeCloseTo(0.1);
  player.hp = 20;
  hud.report({ wave: '4', foes: 2 });
  hud.draw();
  expect(host.page.styles.get('hpbar background')).toBe('#ff4d4d');
  // A tank that is lost is in no danger any more.
  player.alive = false;
  hud.report({ wave: '4', foes: 2 });
  hud.draw();
  expect(host.page.styles.get('dmg opacity')).toBe('0.000');
});

test('the land shows sea, shore and hills', () => {
  const pixels = new Uint8ClampedArray(2 * 2 * 4);
  const terrain = levelTerrain();
  terrain.terrainHeight = (x, z) => (z < 0 ? (x < 0 ? -3 : 1) : x < 0 ? 20 : 60);
  paintLand(pixels, 2, { terrain, profile: { id: 'classic' }, noise: () => 0.5, railX: -92 });
  expect([...pixels]).toEqual([32, 64, 96, 255, 150, 140, 100, 255, 90, 120, 63, 255, 140, 140, 140, 255]);
});

test.each(['classic', 'wide'] as const)('the map in the corner shows the %s land', async (id) => {
  const profile = worldProfile(id);
  const noise = new ValueNoise(3);
  const terrain = new FlatLand({ profile, seed: 42, noise, puddles: [] });
  const [width, data] = [84, new Uint8ClampedArray(84 * 84 * 4)];
  paintLand(data, width, { terrain, profile, noise: (x, z) => noise.at(x, z), railX: -92 });
  await expectPicture(`land/corner-${id}`, drawChannels({ image: { data, width, height: width } }));
});

test('the map is drawn as often as its marks move by a pixel', () => {
  let maps = 0;
  const context = new Proxy({} as CanvasRenderingContext2D, {
    get: (_, member) => () => member === 'clearRect' && maps++,
    set: () => true,
  });
  const host = fakeHost();
  host.page.element = () => ({ getContext: () => context }) as never;
  const player = { ...tank, pos: new Vector3(), yaw: 0, ty: 0 } as PlayerRecord;
  const minimap = new Minimap({
    host,
    land: { terrain: { half: MINIMAP_SIZE, halfZ: MINIMAP_SIZE } },
    player,
    entities: [],
    places: { sites: [] },
    arcadeMarkers: () => [],
    contract: () => undefined,
    currentWorld: () => undefined,
  } as unknown as MinimapContext);
  const hud = new GameHud(host, player, new Scoreboard(), minimap);
  const mapsOf = (change: () => void): number => {
    maps = 0;
    for (let step = 0; step < 60; step++) {
      change();
      hud.report({ wave: '4', foes: 3 });
      hud.draw();
    }
    return maps;
  };
  expect(mapsOf(() => {})).toBe(6);
  expect(mapsOf(() => (player.pos.x += 0.1))).toBe(6);
  expect(mapsOf(() => (player.pos.x += 1))).toBe(20);
  expect(mapsOf(() => (player.ty += 0.02))).toBe(20);
});

test.each([
  {
    map: 'wide',
    at: new Vector3(50, 0, -100),
    railRoute: { points: [new Vector3(-20, 0, 30), new Vector3(50, 0, -100)] },
  },
  { map: 'classic', at: new Vector3(-40, 0, 200), railRoute: undefined },
])('on the $map map a train runs on the rails that are drawn', ({ at, railRoute }) => {
  const rails: number[][] = [];
  const trains: number[][] = [];
  const canvas = (pen: object) => ({
    getContext: () =>
      new Proxy(pen, {
        get: (target, name) => Reflect.get(target, name) ?? (() => ({ data: [] })),
        set: () => true,
      }),
  });
  const host = fakeHost();
  const land = canvas({ lineTo: (...end: number[]) => rails.push(end) });
  const map = canvas({ arc: (x: number, y: number) => trains.push([x, y]) });
  host.makeCanvas = () => land as never;
  host.page.element = () => map as never;
  new Minimap({
    host,
    land: {
      terrain: { ...levelTerrain(), half: 100, halfZ: 200 },
      profile: { id: 'classic' },
      noise: () => 0,
      railX: -40,
      railRoute,
    },
    player: { pos: new Vector3(), yaw: 0, ty: 0 },
    entities: [{ kind: 'train', alive: true, pos: at }],
    places: { sites: [] },
    arcadeMarkers: () => [],
    contract: () => undefined,
    currentWorld: () => undefined,
  } as unknown as MinimapContext).draw();
  expect(rails.at(-1)).toEqual(trains[0]);
});

test('a marker lies to the right for +x and up the map for −z', () => {
  const places: number[][] = [];
  const note = (x: number, y: number) => places.push([x / MINIMAP_SIZE, y / MINIMAP_SIZE]);
  const pen: object = {
    arc: note,
    fillRect: (x: number, y: number, width: number, height: number) => note(x + width / 2, y + height / 2),
  };
  const context = new Proxy(pen, {
    get: (_, member) => Reflect.get(pen, member) ?? (() => undefined),
    set: () => true,
  });
  const host = fakeHost();
  host.page.element = () => ({ getContext: () => context }) as never;
  const at = { x: 50, y: 0, z: -100 };
  new Minimap({
    host,
    land: { terrain: { half: 100, halfZ: 200 } },
    player: { pos: new Vector3(), yaw: 0, ty: 0 },
    entities: [{ kind: 'enemy', alive: true, pos: at }],
    places: { sites: [{ id: 'oil', ...at }] },
    arcadeMarkers: () => [{ kind: 'train', color: '#ffd176', position: at }],
    contract: () => at,
    currentWorld: () => undefined,
  } as unknown as MinimapContext).draw();
  expect(places.slice(0, 4)).toEqual(new Array(4).fill([0.75, 0.25]));
});

test("the player's arrow follows the hull, the wedge the turret", () => {
  const turns: number[] = [];
  const context = new Proxy({} as CanvasRenderingContext2D, {
    get: (_, member) => (member === 'rotate' ? (angle: number) => turns.push(angle) : () => undefined),
    set: () => true,
  });
  drawMinimapPlayer(context, { pos: new Vector3(), yaw: 0, ty: Math.PI / 2 }, { half: 120 });
  // Down the map is +z, to the right +x.
  expect(turns).toEqual([Math.PI / 2, Math.PI]);
});

test('the player is seen where he is on the map, and whatever is drawn after him as well', async () => {
  const canvas = new PaintedCanvas(96, 96);
  const pen = canvas.getContext() as CanvasRenderingContext2D;
  drawMinimapPlayer(pen, { pos: new Vector3(-30, 0, 50), yaw: -2.6, ty: 0.9 }, { half: 120, size: 96 });
  pen.fillStyle = '#ffffff';
  pen.fillRect(80, 4, 8, 8);
  await expectPicture('maps/player', await canvas.inLetters(2), 2);
});
