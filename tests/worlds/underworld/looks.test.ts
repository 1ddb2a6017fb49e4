import { MeshBasicMaterial, type Object3D } from 'three';
import { test } from 'vitest';
import { Furnace } from '../../../src/worlds/underworld/foundry/furnace';
import { buildHall } from '../../../src/worlds/underworld/foundry/hall';
import { buildMechanism } from '../../../src/worlds/underworld/foundry/mechanism';
import {
  buildFuelStores,
  buildGantry,
  buildPumpHouse,
  buildStockRacks,
} from '../../../src/worlds/underworld/foundry/works';
import { buildMachine } from '../../../src/worlds/underworld/industry/machine-models';
import { structureYard } from '../../engine/structures/structure-yard';
import { expectLook } from '../../play/picture';

const { context, entities } = structureYard();
const site = { x: 0, y: 0, z: 0 };
const noCanvas = () => undefined;
/** They all are of one kind. */
const mechanisms = (['sluice', 'pressure', 'magnet'] as const).map(
  (kind) => [kind, buildMechanism(context, noCanvas, { ...site, kind }).structure.g] as const,
);
entities.length = 0;
new Furnace(context, site, 0, new MeshBasicMaterial({ color: 0xff8830 }));
buildHall(context, { ...site, id: 0, width: 30, depth: 24, height: 12 });
buildGantry(context, noCanvas);
buildFuelStores(context);
buildStockRacks(context);
buildPumpHouse(context, site);
for (const kind of ['excavator', 'drill'] as const) buildMachine(context, kind, site, 0);
const models = new Map([...mechanisms, ...entities.map(({ kind, g }) => [kind, g as Object3D] as const)]);

test.each([...models])('the %s of the cave looks as it should', async (name, model) => {
  await expectLook(`cave/${name}`, model);
});
