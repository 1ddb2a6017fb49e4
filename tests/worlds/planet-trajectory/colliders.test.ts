import { Body, Box, type Shape, Sphere, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { BodyMarks } from '../../../src/engine/contracts/body-marks';
import { MarkedBody } from '../../../src/engine/library';
import { lcgRandom } from '../../../src/math/random-streams';
import { copyPoint, type Point3 } from '../../../src/math/vectors';
import type { PlanetPhysics } from '../../../src/worlds/planet-trajectory';
import { bareSphere, cellGround, hillside, planet, play } from './planets';

const cell = cellGround();
const NO_TANK = { tank: false };
const RUBBLE: BodyMarks = { isDebris: true, debrisRole: 'rubble' };
const CORNERS = new Box(new Vec3(0.5, 0.5, 0.5)).convexPolyhedronRepresentation.vertices;

interface Dropped extends BodyMarks {
  mass?: number;
  shape?: Shape;
}

function drop(physics: PlanetPhysics, towards: Point3, height: number, dropped: Dropped = {}): Body {
  const { mass = 100, shape = new Box(new Vec3(0.5, 0.5, 0.5)), ...marks } = dropped;
  const body = Object.assign(new MarkedBody({ mass, shape }), marks);
  copyPoint(physics.surfacePoint(towards, height), body.position);
  physics.world.addBody(body);
  return body;
}

/** Evenly spread over a ball. */
function ballPoints(count: number, radius: number): Vector3[] {
  return Array.from({ length: count }, (_, index) =>
    new Vector3().setFromSphericalCoords(radius, Math.acos(1 - (2 * index + 1) / count), 2.399963 * index),
  );
}

test.each([
  { how: 'on patches', marks: {} },
  { how: 'on their corners', marks: RUBBLE },
])('boxes thrown down all over the planet come to lie $how', ({ marks }) => {
  const physics = planet(cell, NO_TANK);
  physics.terrainColliders.sourceRubbleContacts = true;
  const random = lcgRandom(3);
  const boxes = ballPoints(30, 1).map((towards) => {
    const box = drop(physics, towards, 5, marks);
    copyPoint(towards.multiplyScalar(-90 * random()), box.velocity);
    return box;
  });
  play(physics, 12);
  for (const { position } of boxes) expect(Math.abs(physics.groundDistance(position) - 0.6)).toBeLessThan(0.3);
  expect(boxes.filter(({ velocity }) => velocity.length() > 0.05).length).toBeLessThanOrEqual(1);
  expect(physics.terrainColliders.created > 0).toBe(marks !== RUBBLE);
});

test('a body meets only its own patch; near the tank patches are fine, far away as coarse as the ground allows', () => {
  const physics = planet(bareSphere(1000));
  const colliders = physics.terrainColliders;
  const near = drop(physics, new Vector3(0.036, 1, 0), 0.5);
  drop(physics, new Vector3(0, -1, 0), 0.5);
  play(physics, 0.5);
  expect(colliders.patches.map(({ step, qualityStep }) => [step, qualityStep])).toEqual([
    [1.5, 1.5],
    [1.5, 1.5],
    [6, 3],
  ]);
  const touched = physics.world.contacts.filter(({ bi }) => bi === near).map(({ bj }) => bj.name);
  expect(new Set(touched)).toEqual(new Set(['cell-terrain-1']));
  expect(colliders.state()).toMatchObject({ adaptivePatches: 1, maxAdaptiveError: expect.closeTo(0.009, 3) });
  expect(colliders.filteredPairs).toBeGreaterThan(0);
  expect(planet(cell).terrainColliders.sample(cell.topography!.biomes[0]!.normal, 3).step).toBe(3);

  // The tank comes to where only a coarse one lies.
  const tank = physics.createTank({ normal: new Vector3(0.01, -1, 0) });
  play(physics, 0.1);
  expect(colliders.patches.find(({ id }) => id === tank.cellTerrainPatch)?.step).toBe(1.5);
});

test('a body that has fallen deep into the planet is not given a patch in every step', () => {
  const physics = planet(cell, NO_TANK);
  drop(physics, new Vector3(0, 1, 0), -200);
  physics.step(1 / 60);
  expect(physics.terrainColliders.created).toBe(0);
});

test.each<[BodyMarks, BodyMarks, boolean]>([
  [{ cellTerrainContactOnly: true, cellTerrainPatch: 4 }, { cellTerrainPatchId: 4 }, false],
  [{ cellGroundOnlyDebris: true, cellTerrainPatch: 4 }, { cellTerrainPatchId: 4 }, true],
  [{ cellGroundOnlyDebris: true }, {}, false],
  [{ cellNativeDebris: { owner: 'tree' } }, { cellNativeDebris: { owner: 'rock' } }, false],
  [{ cellNativeDebris: { owner: 'cell-1' } }, { cellFallingCell: 'cell-1' }, false],
  [{ cellNativeDebris: { owner: 'cell-1' } }, { cellFallingCell: 'cell-2' }, true],
  [{ cellNativeDebris: {} }, {}, true],
])('%o and %o may pair: %s', (one, other, pairs) => {
  const { broadphase } = planet(cell, NO_TANK).world;
  const [a, b] = [one, other].map((marks) => Object.assign(new MarkedBody({ mass: 1 }), marks));
  expect([broadphase.needBroadphaseCollision(a!, b!), broadphase.needBroadphaseCollision(b!, a!)]).toEqual([
    pairs,
    pairs,
  ]);
});

test('a fallen cell of 84 sole points comes to rest on a hillside', () => {
  const physics = planet(cell, NO_TANK);
  const ball = drop(physics, cell.topography!.biomes[1]!.normal, 20, {
    mass: 8576,
    shape: new Sphere(12),
    cellFallingCell: 'cell-1',
    cellTerrainContactOnly: true,
    cellTerrainSolePoints: ballPoints(84, 12),
  });
  Object.assign(ball, { linearDamping: 0.008, angularDamping: 0.07 });
  play(physics, 120);
  expect(ball.velocity.length()).toBeLessThan(0.02);
  expect(physics.groundDistance(ball.position)).toBeCloseTo(12, -0.5);
});

test.each([
  { what: 'a broken-off piece stays', marks: { cellNativeDebris: { owner: 'rock' } }, slides: false },
  { what: 'bare sole points slide', marks: {}, slides: true },
])('on a slope, $what', ({ marks, slides }) => {
  const physics = planet(hillside(15), NO_TANK);
  const soles = { cellTerrainContactOnly: true, cellTerrainSolePoints: CORNERS };
  const piece = drop(physics, new Vector3(0, -1, 0), 0.7, { ...soles, ...marks });
  play(physics, 4);
  expect(Math.abs(piece.position.x) > 2).toBe(slides);
});

test('a body stands on the lowest points of its support cloud', () => {
  const physics = planet(bareSphere(), NO_TANK);
  const cloud = { center: new Vec3(), points: CORNERS };
  const marks = { cellTerrainContactOnly: true, cellTerrainSolePoints: [], cellTerrainSupportClouds: [cloud] };
  const body = drop(physics, new Vector3(-1, 0, 0), 1, marks);
  play(physics, 2);
  expect(body.cellTerrainExtraPoints!.map(({ x }) => x)).toEqual([0.5, 0.5, 0.5, 0.5]);
  expect(physics.groundDistance(body.position)).toBeCloseTo(0.5, 1);
});

test('sleeping rubble costs no contacts until it is struck, and what has grown heavy asks for a patch', () => {
  const physics = planet(bareSphere(), NO_TANK);
  physics.terrainColliders.sourceRubbleContacts = true;
  const rubble = drop(physics, new Vector3(0, 1, 0), 0.5, RUBBLE);
  play(physics, 0.5);
  rubble.sleep();
  play(physics, 0.1);
  expect(physics.world.contacts).toHaveLength(0);
  drop(physics, new Vector3(0, 1, 0), 2.5, RUBBLE).velocity.y = -8;
  for (let step = 0; step < 30; step++) {
    physics.step(1 / 60);
    expect(physics.groundDistance(rubble.position)).toBeGreaterThan(0.47);
  }
  expect(rubble.sleepState).toBe(Body.AWAKE);
  rubble.mass = 181;
  physics.step(1 / 60);
  expect(rubble).toMatchObject({ sourceRubbleCorners: undefined, cellTerrainPatch: 0 });
});
