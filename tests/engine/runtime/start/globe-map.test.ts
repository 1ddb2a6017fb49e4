import { Mesh } from 'three';
import { expect, test } from 'vitest';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import type { OriginalWorldSnapshot } from '../../../../src/engine/contracts/original-world';
import { hydrateNatureProp, hydrateStructure } from '../../../../src/engine/flat-world/capture/hydrate-structure';
import { strictPlainData } from '../../../../src/engine/flat-world/capture/plain-data';
import { Boulder } from '../../../../src/engine/flat-world/scenery/boulder';
import { NatureProp } from '../../../../src/engine/flat-world/scenery/nature-prop';
import type { NaturePropSpot } from '../../../../src/engine/flat-world/scenery/nature-prop-types';
import { composeCapture } from '../../../../src/engine/runtime/start/compose-capture';
import { startGame } from '../../../../src/engine/runtime/start/start-engine';
import { buildSpaceport, type SpaceportSite } from '../../../../src/engine/structures/frontier/spaceport-builder';
import type { DestructibleStructure } from '../../../../src/engine/structures/model/destructible-structure';
import { RoadVehicle } from '../../../../src/engine/structures/vehicles/road-vehicle';
import { fakeHost } from '../../../play/fake-host';
import { describeParts } from '../../flat-world/capture/structure-parts';
import { onGround, PLAIN, planet, poseAt, toLocal, toWorld } from '../../structures/on-a-sphere/planet';
import { structureYard } from '../../structures/structure-yard';
import { road } from '../../structures/vehicles/road';

const GLOBE_BUILDERS = new Set([
  'buildSpaceport',
  'buildAirport',
  'ClimateShip',
  'buildOilDepot',
  'buildHangar',
  'buildAircraft',
  'buildTower',
  'buildDish',
  'buildSilo',
  'buildPocketSpaceport',
  'Cableway',
  'NatureProp',
  'ChickenCoop',
  'PhysicsYard',
  'Airship',
  'Rockslide',
  'UnderworldGate',
  'buildFumarole',
  'buildBunker',
  'buildCheckpoint',
  'buildWatchtower',
]);

const game = startGame(fakeHost('https://game.test/?mode=sandbox&world=arcade-globe&seed=7'));
const snapshot = game.originalWorld as OriginalWorldSnapshot;

test('the map of the globe is plain data, down to every class by its own name', () => {
  const { terrain, geometry, copyGeometry, material, catalog, summary, ...data } = snapshot;
  for (const [name, member] of Object.entries(data)) expect(strictPlainData(member), name).toStrictEqual(member);
  expect(snapshot.actors.filter((actor) => actor.constructor === 'Object')).toEqual([]);
  const { recording, factories, decor } = game.recording;
  expect([recording, factories, decor]).toEqual([false, [], []]);
});

test('whatever parts cannot tell is made by a builder that the globe knows, and by one only', () => {
  const made = snapshot.factories.map(({ roles }) => [...new Set(Object.values(roles))]);
  expect(made.filter((ids) => ids.length === 0)).toEqual([]);
  expect(new Set(made.flat()).size).toBe(made.flat().length);
  const orphans = snapshot.structures.filter((one) => one.hydration === 'native-factory' && !one.recipe);
  expect(orphans.map(({ sourceId }) => sourceId)).toEqual([]);
  expect(snapshot.factories.map(({ factory }) => factory).filter((name) => !GLOBE_BUILDERS.has(name))).toEqual([]);
});

test('one structure and one prop of each kind are the same again', () => {
  const originals = game.registry.entities.filter((entity) => 'sequence' in entity) as DestructibleStructure[];
  const seen = new Set<string>();
  for (const [index, captured] of snapshot.structures.entries()) {
    const blueprint = captured.hydration === 'parts' ? captured : captured.partBlueprint;
    const kind = captured.hydration === 'parts' ? captured.kind : captured.nativeActor?.propType;
    if (!blueprint || !kind || seen.has(kind)) continue;
    seen.add(kind);
    const copy = hydrateStructure(structureYard().context, blueprint, { geometry: snapshot.geometry });
    expect(describeParts(copy), kind).toEqual(describeParts(originals[index]!));
  }
  // The eleven props, and houses, landmarks, docks, fences and chain reactions.
  expect(seen.size).toBeGreaterThan(35);
});

test('only the fences of the villages may be shot to pieces; footings and the apron tell what collides', () => {
  const ofKind = (kind: string) => snapshot.decor.filter((item) => item.kind === kind);
  const widths = ofKind('builder').flatMap(({ boxes }) => boxes!.map((box) => box[3]));
  expect(new Set(widths)).toEqual(new Set([0.3, 0.15]));
  const [footing] = ofKind('footing');
  expect(footing!.solidBoxes).toHaveLength(footing!.boxes!.length);
  // Its paint and its kerb stop nothing.
  expect(ofKind('apron')[0]!.solidBoxes).toEqual([0, 1, 2, 3]);
});

test('no earth lies on the rails where roads cross them', () => {
  const { places, terrain } = game;
  const route = terrain.railRoute!;
  const near = route.points.filter(({ x, z }) =>
    places.crossings.some((road) => Math.hypot(road.x - x, road.z - z) < 12),
  );
  expect(near.length).toBeGreaterThan(3);
  for (const { x, y, z } of near) expect(terrain.terrainHeight(x, z)).toBeLessThan(y);
});

test('built from their records, the guns and the props stand as the flat ones do', () => {
  const sitesOf = <Site>(name: string) =>
    snapshot.factories
      .filter(({ factory }) => factory === name)
      .map(({ args }) => (args as { site: object }).site as Site);
  const { context, frontier } = structureYard();
  const [port] = sitesOf<SpaceportSite>('buildSpaceport');
  const places = (guns: readonly DestructibleStructure[]) => guns.map(({ g }) => g.position.toArray());
  expect(port!.gunShifts![1]).toBeGreaterThan(0);
  expect(places(buildSpaceport(frontier, port!).guns)).toEqual(places(game.places.spaceport!.guns));

  const props = game.registry.entities.filter((entity) => entity instanceof NatureProp);
  for (const [index, spot] of sitesOf<NaturePropSpot>('NatureProp').entries()) {
    const { g } = new NatureProp({ ...context, height: undefined }, spot);
    expect(g.position.distanceTo(props[index]!.g.position)).toBeLessThan(1e-9);
    expect(g.quaternion.angleTo(props[index]!.g.quaternion)).toBeLessThan(1e-6);
  }
});

test('a prop, a stone and a patrol go on from their records on a sphere', () => {
  const { context, physics, step, ground, actors } = planet();
  const pose = poseAt({ x: 30, y: PLAIN + 0.06, z: 0, yaw: 1 });
  const captured = snapshot.structures.find(
    (one) => one.hydration !== 'parts' && one.nativeActor?.propType === 'boulder',
  );
  const prop = hydrateNatureProp(context, captured!, { geometry: snapshot.geometry, pose });
  expect(prop.g.quaternion.angleTo(pose.quaternion)).toBeLessThan(1e-6);
  expect(prop.snapshot()).toMatchObject({ type: 'boulder', rolling: false, parts: 3 });
  prop.blast(onGround(27, 0, 0.5), 10, 10);

  const body = snapshot.actors.find(({ kind }) => kind === 'boulder')!.body!;
  const mesh = new Mesh();
  mesh.position.copy(onGround(0, 60, body.shapes[0]!.radius));
  const rolling = { ...body, velocity: [0, 0, 5] as const, sleepState: 0 };
  const turn = poseAt({ x: 0, y: 0, z: 60 }).quaternion;
  const stone = new Boulder(physics, mesh, undefined, { record: { body: rolling, turn } });
  actors.push(stone);

  const flat = new RoadVehicle(road().traffic, -40, -40, true, 'truck');
  const { type, spec, model, yaw, phase, orbitRadius, centre } = flat;
  const frame = poseAt({ x: -40, y: 0, z: -40 });
  model.g.position.copy(onGround(-40, -40));
  model.g.quaternion.premultiply(frame.quaternion);
  const record = { type, spec, model, yaw, phase, orbitRadius, centre, patrol: true, route: null, hp: 7 };
  const patrol = new RoadVehicle({ ...context, pose: frame, toWorld, toLocal, burn() {} }, record);
  expect(patrol.snapshot()).toMatchObject({ physical: true, hp: 7 });

  step(4);
  expect(toLocal(prop.pos).x).toBeGreaterThan(31);
  expect(Math.abs(ground.altitude(prop.g.position))).toBeLessThan(2.5);
  expect(toLocal(stone.pos).z).toBeGreaterThan(63);
  expect(ground.altitude(stone.pos)).toBeCloseTo(stone.radius, 0);
  expect(patrol.speed).toBeGreaterThan(3);
  expect(Math.sin(patrol.phase - phase)).toBeGreaterThan(0.2);
});

test('a capture that draws from the map’s stream stops the start', () => {
  const dice = {
    get kind() {
      return `dice-${game.random.next()}`;
    },
  };
  game.registry.entities.push(dice as GameEntity);
  expect(() => composeCapture(game)).toThrow('Original-world capture consumed the gameplay RNG');
});
