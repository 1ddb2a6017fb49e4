import { expect, test } from 'vitest';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import type { OriginalWorldSnapshot } from '../../../../src/engine/contracts/original-world';
import { hydrateStructure } from '../../../../src/engine/flat-world/capture/hydrate-structure';
import { strictPlainData } from '../../../../src/engine/flat-world/capture/plain-data';
import { composeCapture } from '../../../../src/engine/runtime/start/compose-capture';
import { startGame } from '../../../../src/engine/runtime/start/start-engine';
import type { DestructibleStructure } from '../../../../src/engine/structures/model/destructible-structure';
import { fakeHost } from '../../fake-host';
import { describeParts } from '../../flat-world/capture/structure-parts';
import { structureYard } from '../../structures/structure-yard';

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

test('one structure of each kind that can be built from its parts is the same again', () => {
  const counts = new Map<string, number>();
  const entities = new Map<string, GameEntity>();
  for (const entity of game.registry.entities) {
    const number = counts.get(entity.kind) ?? 0;
    counts.set(entity.kind, number + 1);
    entities.set(`source-${entity.kind}-${number}`, entity);
  }
  for (const blueprint of snapshot.structures) {
    if (blueprint.hydration !== 'parts' || !blueprint.sourceId.endsWith('-0')) continue;
    const original = entities.get(blueprint.sourceId) as DestructibleStructure;
    const copy = hydrateStructure(structureYard().context, blueprint, { geometry: snapshot.geometry });
    expect(describeParts(copy), blueprint.kind).toEqual(describeParts(original));
  }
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
