import { Group, Mesh } from 'three';
import { test } from 'vitest';
import { createCellBody, createCellCreature } from '../../../src/worlds/cell-creatures';
import { floraPrototypes } from '../../../src/worlds/cell-creatures/flora/prototypes';
import { expectLook } from '../../play/picture';

test.each(['driller', 'macrophage', 'guard'] as const)('a %s looks as it should, and as it strikes', async (kind) => {
  const rig = createCellCreature(kind);
  await expectLook(`cells/${kind}`, rig.pose({}).root);
  await expectLook(`cells/${kind}-strikes`, rig.pose({ prepare: 1, attack: 1 }).root);
});

test('a cell looks as it should', async () => {
  await expectLook('cells/body', createCellBody(new Group(), { radius: 5 }).group);
});

test.each(floraPrototypes())('$name of the membrane looks as it should', async ({ name, batches }) => {
  const growth = new Group().add(...batches.map(({ geometry, material }) => new Mesh(geometry, material)));
  await expectLook(`cells/flora-${name}`, growth);
});
