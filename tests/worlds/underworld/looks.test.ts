import { Group, type Object3D } from 'three';
import { expect, test } from 'vitest';
import { buildHelicopter } from '../../../src/worlds/underworld/extraction/helicopter';
import { buildLandingPad } from '../../../src/worlds/underworld/extraction/landing-pad';
import { buildFixtures } from '../../../src/worlds/underworld/foundry/fixtures';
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
import type { MineSite } from '../../../src/worlds/underworld/industry/mine-site';
import { buildBridgeRibs } from '../../../src/worlds/underworld/industry/route-fittings';
import { caveMaterial } from '../../../src/worlds/underworld/view/cave-material';
import { structureYard } from '../../engine/structures/structure-yard';
import { expectPlaces, paintsOf } from '../../play/paints';
import { expectLook } from '../../play/picture';

const { context, entities } = structureYard();
const place = { x: 5, y: 0, z: 9 };
const noCanvas = () => undefined;
const works = new Map<string, Object3D>([
  ['furnace', new Furnace(context, place, 1, caveMaterial(0xff8040)).g],
  ['hall', buildHall(context, { ...place, width: 26, depth: 34, height: 15, id: 0 }).g],
  ['gantry', buildGantry(context, noCanvas).g],
  ['pump-house', buildPumpHouse(context, place).g],
  ['fuel-store', buildFuelStores(context)[0]!.structure.g],
  ['excavator', buildMachine(context, 'excavator', place, 0.7).structure.g],
  ['drill', buildMachine(context, 'drill', place, 0.7).structure.g],
  ['landing-pad', buildLandingPad(place)],
  ['helicopter', buildHelicopter().heli],
]);
for (const kind of ['sluice', 'pressure', 'magnet'] as const) {
  works.set(kind, buildMechanism(context, noCanvas, { ...place, kind }).structure.g);
}
buildStockRacks(context);
works.set('stock-rack', entities.at(-1)!.g as Object3D);
buildBridgeRibs({ structureContext: context } as MineSite, { from: [-30, 2, 0], to: [30, 8, 0], surfaces: [] });
works.set('bridge', entities.at(-1)!.g as Object3D);
const fixtures = new Group();
buildFixtures(fixtures, place);
works.set('foundry-floor', fixtures);

test.each([...works])('the %s under the earth looks as it should', async (name, model) => {
  await expectLook(`cave/${name}`, model);
});

test('each of them wears as much of every paint as it always has', async () => {
  await expectPlaces('cave/places', works);
  const lines = [...works].map(([name, model]) => `${name}: ${paintsOf(model)}`);
  await expect(lines.join('\n')).toMatchFileSnapshot('../../pictures/cave/paints.txt');
});
