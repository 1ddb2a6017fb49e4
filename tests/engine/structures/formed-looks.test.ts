import { Group, type Object3D } from 'three';
import { expect, test } from 'vitest';
import { ClimateShip } from '../../../src/engine/flat-world/sites/climate-ship';
import { buildPocketSpaceport } from '../../../src/engine/flat-world/sites/pocket-spaceport';
import { buildCarModel } from '../../../src/engine/structures/set-pieces/train/train-model';
import { buildRoadVehicleModel } from '../../../src/engine/structures/vehicles/vehicle-model';
import { fleetFormKinds } from '../../../src/models/fleet/fleet-library';
import { fleetLibrary } from '../../models/model-files';
import { expectLook } from '../../play/picture';
import { buildEveryStructure } from './every-structure';
import { structureYard } from './structure-yard';
import { road } from './vehicles/road';

const forms = fleetLibrary();
await forms.loadFleetAssets();
const { frontier, entities } = structureYard();
const context = { ...frontier, forms };
const site = { x: 0, y: 0, z: 0, yaw: 0 };
buildEveryStructure(context);
buildPocketSpaceport(context, site);
new ClimateShip(context, site, 'icebreaker');
const formed = new Map<string, Object3D>();
for (const { kind, g } of entities) if (fleetFormKinds.has(kind)) formed.set(kind, g!);
for (const type of ['car', 'truck', 'tanker', 'apc'] as const) {
  formed.set(type, buildRoadVehicleModel({ ...road().traffic, forms }, type, 0xbba554).g);
}
for (const [index, name] of ['locomotive', 'wagon'].entries()) {
  const car = new Group();
  buildCarModel(car, index, forms);
  formed.set(name, car);
}

// Without their files models are made of plain boxes, as other tests see them.
test.each([...formed])('once the model files are there, the %s is made of their forms', async (name, model) => {
  await expectLook(`formed/${name}`, model, { flies: /^(gondola|helicopter|plane|ufo)$/.test(name) });
});

test('no form is left unused', () => {
  const { geometry, usage } = forms.fleetAssetState();
  expect(Object.keys(usage)).toHaveLength(geometry);
});
