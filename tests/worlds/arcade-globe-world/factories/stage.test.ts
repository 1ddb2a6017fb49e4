import { expect, test, vi } from 'vitest';
import type { FactoryGroup } from '../../../../src/engine/contracts/original-world';
import { worldLoaders } from '../../../../src/engine/runtime/layers/world-loaders';
import { startGame } from '../../../../src/engine/runtime/start/start-engine';
import { NativeFactoryStage } from '../../../../src/worlds/arcade-globe-world/factories/native-factory-stage';
import { fakeHost } from '../../../play/fake-host';
import { globeGame, globeQuery } from '../../../play/games/globe-game';
import { inPeace } from '../content/peaceful-globe';

const globe = inPeace(await globeGame(42));

/** Builds the oil depot once more, from records made of its own. */
function stageOf(records: (depot: FactoryGroup) => FactoryGroup[]): NativeFactoryStage {
  const { ctx, arcade } = globe.content;
  const snapshot = ctx.surface.originalWorld;
  const factories = records(snapshot.factories.find(({ factory }) => factory === 'buildOilDepot')!);
  return new NativeFactoryStage(
    { ...ctx, arcade, openSourceGate() {}, onSourceEntity() {} },
    { ...snapshot, factories },
  );
}

const withRoles = (roles: (old: FactoryGroup['roles']) => FactoryGroup['roles']) => (depot: FactoryGroup) => [
  { ...depot, roles: roles(depot.roles) },
];

test.each<[string, (depot: FactoryGroup) => FactoryGroup[]]>([
  ['Captured native factory arguments/roles are missing', withRoles(() => ({}))],
  ['Source entity occurs in two native factory groups', (depot) => [depot, depot]],
  ['Native result role does not resolve', withRoles((old) => ({ ...old, 'self.9.rocket': 'source-x' }))],
  ['Conflicting source role aliases', withRoles((old) => ({ ...old, 'self.1': old['self.0']! }))],
  ['Native source kind differs', withRoles((old) => ({ 'self.0': old['self.4']! }))],
  ['Captured roles omit a rebuilt entity', withRoles((old) => ({ 'self.0': old['self.0']! }))],
  ['Finite actual source anchor is required', (depot) => [{ ...depot, args: { site: { x: 1, z: 2 } } }]],
])('"%s" leaves nothing standing', (message, records) => {
  const { scene, physics } = globe.world;
  const counts = () => [scene.children.length, physics.world.bodies.length, physics.regions.registry.size];
  const before = counts();
  expect(() => stageOf(records)).toThrow(message);
  expect(counts()).toEqual(before);
});

test('an unknown builder stays pending', () => {
  expect(stageOf((depot) => [{ ...depot, factory: 'buildCastle' }]).state()).toMatchObject({
    groups: [],
    pending: [{ factory: 'buildCastle' }],
    complete: false,
  });
});

test('a capture that disagrees with a builder fails the entry on the error screen', async () => {
  const host = fakeHost(`https://game.test/?${globeQuery(42)}`);
  const game = startGame(host, undefined, {
    ...worldLoaders,
    globe(ctx) {
      const captured = ctx.originalWorld!;
      const structures = captured.structures.map((one) => (one.kind === 'rocket' ? { ...one, partCount: 1 } : one));
      return worldLoaders.globe({ ...ctx, originalWorld: { ...captured, structures } });
    },
  });
  host.page.press('startBtn');
  const detail = 'Аркада-глобус не загрузилась. Native source part count differs: source-rocket-0';
  await vi.waitFor(() => expect(host.sent).toContainEqual({ event: 'korvant:error', detail }), 20_000);
  expect(game.layers.active).toBe('surface');
});
