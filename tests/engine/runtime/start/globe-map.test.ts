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

test('a capture that draws from the map’s stream stops the start', () => {
  const dice = {
    get kind() {
      return `dice-${game.random.next()}`;
    },
  };
  game.registry.entities.push(dice as GameEntity);
  expect(() => composeCapture(game)).toThrow('Original-world capture consumed the gameplay RNG');
});
