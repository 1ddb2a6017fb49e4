import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { WorldTable } from '../../../../src/catalogues/maps';
import type { FrontierContext } from '../../../../src/engine/contracts/structure-context';
import { ClimateShip } from '../../../../src/engine/flat-world/sites/climate-ship';
import { convexPiece } from '../../../../src/engine/structures/frontier/convex-parts';
import { buildDishParts } from '../../../../src/engine/structures/frontier/dish-parts';
import {
  buildBunker,
  buildCheckpoint,
  buildFumarole,
  buildWatchtower,
} from '../../../../src/engine/structures/frontier/frontier-outposts';
import { planFrontierSites } from '../../../../src/engine/structures/frontier/frontier-plan';
import { buildShipParts } from '../../../../src/engine/structures/frontier/ship-parts';
import { buildSpaceport } from '../../../../src/engine/structures/frontier/spaceport-builder';
import { DestructibleStructure } from '../../../../src/engine/structures/model/destructible-structure';
import { structureYard } from '../structure-yard';

const origin = { x: 0, y: 0, z: 0 };

test('sites of the frontier move out of the water, but not onto the rails, and stand at 4 m at least', () => {
  const plan = (height: (x: number, z: number) => number, profile = WorldTable.wide) =>
    planFrontierSites({ profile, height, railDistance: (_x, z) => Math.abs(z + 150), reserve: () => {} });
  expect(plan(() => 20).map(({ id, x, z }) => `${id} ${x} ${z}`)).toEqual([
    'spaceport 275 -235',
    'crater 275 -375',
    'bunker 160 -185',
    'checkpoint 85 -180',
    'checkpoint2 365 240',
    'watch1 -425 -260',
    'watch2 425 -575',
    'watch3 -425 575',
    'watch4 425 270',
    'watch5 -425 180',
    'watch6 425 180',
  ]);
  const [spaceport, crater] = plan((_x, z) => (z > -230 ? 1 : z < -260 ? 3.5 : 2));
  expect([spaceport?.z, spaceport?.y, crater?.z]).toEqual([-265, 4, -375]);
  // The checkpoint's first way out would lead onto them.
  expect(plan((_x, z) => (z === -180 ? 1 : 20))[3]?.z).toBe(-210);
  expect(plan(() => 20, WorldTable.classic)).toEqual([]);
});

test('a convex piece turns its faces outwards, and reproduces its points when scaled', () => {
  const corners = [0, 1].flatMap((x) => [0, 2].flatMap((y) => [0, 4].map((z): [number, number, number] => [x, y, z])));
  const faces = [
    [0, 1, 3, 2],
    [4, 5, 7, 6],
    [0, 1, 5, 4],
    [2, 3, 7, 6],
    [0, 2, 6, 4],
    [1, 3, 7, 5],
  ];
  const { convex, size, center, inside } = convexPiece(corners, faces);
  expect([size, center]).toEqual([
    [1, 2, 4],
    [0.5, 1, 2],
  ]);
  for (const face of convex.faces) {
    const [a, b, c] = face.map((index) => new Vector3(...(convex.vertices[index] as [number, number, number])));
    const normal = (b as Vector3).sub(a as Vector3).cross((c as Vector3).sub(a as Vector3));
    expect(normal.dot(a as Vector3)).toBeGreaterThan(0);
  }
  expect([inside({ x: 0.505, y: 0, z: 0 }), inside({ x: 0.51, y: 0, z: 0 })]).toEqual([true, false]);
});

test('ship and dish stand on their own supports, and come apart section by section', () => {
  const { context } = structureYard();
  const ship = new DestructibleStructure(context, { ...origin, kind: 'cruiser' });
  const { hulls, compartments, decks, guns } = buildShipParts(ship, false);
  expect([hulls.length, compartments[0]?.skin.length, decks.length, guns?.length]).toEqual([7, 4, 14, 2]);
  const parts = ship.parts.size;
  ship.batch().settle();
  expect(ship.parts.size).toBe(parts);
  ship.release(hulls[1]!);
  ship.settle();
  expect([ship.parts.has(guns?.[0] as number), ship.parts.has(guns?.[1] as number)]).toEqual([false, true]);

  const dish = new DestructibleStructure(context, { ...origin, kind: 'big-radar' });
  const { panels, ribs, axle } = buildDishParts(dish, 24);
  const aside = ribs.reduce((sum, id) => sum + dish.parts.get(id)!.m.position.x, 0) / ribs.length;
  expect(aside, 'it is round').toBeCloseTo(0);
  dish.batch().release(ribs[0]!);
  dish.settle();
  expect(panels.filter((id) => dish.parts.has(id))).toHaveLength(33);
  dish.release(axle);
  dish.settle();
  expect(dish.snapshot().tagCounts).toEqual({ support: 12 });
});

test.each<[string, (ctx: FrontierContext, site: typeof origin) => DestructibleStructure, string, object]>([
  ['fumarole', buildFumarole, 'vent', { post: 2, warning: 2 }],
  ['checkpoint', buildCheckpoint, 'barrierMotor', { booth: 1, lamp: 2 }],
  ['watchtower', buildWatchtower, 'support', {}],
  ['bunker', buildBunker, 'support', { wall: 2, gate: 4, cargo: 6 }],
])('a %s loses what its supports held', (kind, build, holder, left) => {
  const outpost = build(structureYard().frontier, origin);
  expect(outpost.kind).toBe(kind);
  const whole = outpost.parts.size;
  outpost.settle();
  expect(outpost.parts.size).toBe(whole);
  for (const { id, tag } of [...outpost.parts.values()]) if (tag === holder) outpost.release(id);
  outpost.settle();
  const { tagCounts } = outpost.snapshot();
  expect(tagCounts).toMatchObject(left);
  expect(Object.keys(tagCounts)).not.toEqual(
    expect.arrayContaining([expect.stringMatching(/rim|barrier|cabin|roofs/)]),
  );
});

test('a fumarole steams for whoever is near enough to see it', () => {
  const { frontier, player, flares, step } = structureYard();
  const fumarole = buildFumarole(frontier, origin);
  player.set(0, 0, 400);
  step(2);
  expect(flares).toHaveLength(0);
  player.set(0, 0, 100);
  step(0.7);
  expect(flares).toHaveLength(2);
  fumarole.release(0);
  step(2);
  expect(flares).toHaveLength(2);
});

test.each<[string, (ctx: FrontierContext, site: typeof origin) => unknown]>([
  ['the guns of the spaceport fire', buildSpaceport],
  ['a cruiser fires', (ctx, site) => new ClimateShip(ctx, site, 'cruiser')],
])('%s at a player whom they reach and see, and never in peace or without a turret', (_guns, build) => {
  const { frontier, player, shots, step, entities } = structureYard({ ground: -30 });
  const mood = { isHostile: false, isSeen: true };
  build({ ...frontier, hostile: () => mood.isHostile, sight: () => mood.isSeen }, origin);
  const fire = [
    { isHostile: false, isSeen: true, away: 200 },
    { isHostile: true, isSeen: false, away: 200 },
    { isHostile: true, isSeen: true, away: 200 },
    { isHostile: true, isSeen: true, away: 400 },
  ].map(({ away, ...now }) => {
    Object.assign(mood, now);
    player.set(0, 0, away);
    shots.length = 0;
    step(4);
    return shots.length > 0;
  });
  expect(fire).toEqual([false, false, true, false]);
  for (const armed of entities as DestructibleStructure[]) {
    for (const { id, tag } of [...armed.parts.values()]) if (tag === 'turret') armed.release(id);
  }
  player.set(0, 0, 200);
  step(4);
  expect(shots).toEqual([]);
});
