import { Group, type Object3D, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { buildSupplyCrate } from '../../../src/engine/combat/enemies/supply-crate';
import { ClimateShip } from '../../../src/engine/flat-world/sites/climate-ship';
import { buildPocketSpaceport } from '../../../src/engine/flat-world/sites/pocket-spaceport';
import { Airship } from '../../../src/engine/structures/aircraft/airship';
import { buildHouse } from '../../../src/engine/structures/buildings/house-builder';
import { buildTower } from '../../../src/engine/structures/buildings/tower-builder';
import { ChickenCoop } from '../../../src/engine/structures/flock/chicken-coop';
import { buildSpaceport } from '../../../src/engine/structures/frontier/spaceport-builder';
import type { DestructibleStructure } from '../../../src/engine/structures/model/destructible-structure';
import { UnderworldGate } from '../../../src/engine/structures/set-pieces/gate/underworld-gate';
import { Torpedo } from '../../../src/engine/structures/set-pieces/submarine/torpedo';
import { PhysicsYard } from '../../../src/engine/structures/set-pieces/yard/physics-yard';
import { RoadVehicle } from '../../../src/engine/structures/vehicles/road-vehicle';
import { buildRoadVehicleModel } from '../../../src/engine/structures/vehicles/vehicle-model';
import { createMeshKit } from '../../../src/models/kit/mesh-kit';
import { expectPlaces, paintsOf } from '../../play/paints';
import { expectLook } from '../../play/picture';
import { buildEveryStructure, SITES } from './every-structure';
import { mischiefYard, riverLand } from './set-pieces/mischief-yard';
import { structureYard } from './structure-yard';
import { road } from './vehicles/road';

const { frontier, entities } = structureYard();
buildEveryStructure(frontier);
const site = { x: 0, y: 0, z: 0, yaw: 0 };
buildPocketSpaceport(frontier, site);
buildTower(frontier, site);
new ClimateShip(frontier, site, 'icebreaker');
const models = new Map(entities.map(({ kind, g }) => [kind as string, g as Object3D]));
models.set('airship', new Airship(frontier, { ...site }, { half: 200, seed: 7 }).g);
for (const type of ['car', 'truck', 'tanker', 'apc'] as const) {
  models.set(type, new RoadVehicle(road().traffic, 0, 0, false, type).g);
}
const [locomotive, wagon] = mischiefYard().arcade.train!.cars;
models.set('locomotive', locomotive!.g).set('wagon', wagon!.g);
const { cars, couplers } = mischiefYard().arcade.train!;
models.set('train', new Group().add(...[...cars, ...couplers].map(({ g }) => g)));

const river = mischiefYard({ ground: riverLand(8), site: { x: 0, y: 5, z: 0, yaw: 0 } });
river.arcade.spawnSubmarine();
const { sub, slide } = river.arcade;
models.set('submarine', sub!.g);
models.set('torpedo', new Torpedo(river.arcade, new Vector3(), new Vector3(0, 0, 50)).g);
models.set('rockslide', new Group().add(slide!.g, slide!.support.g, ...slide!.rocks.map(({ m }) => m)));

const farm = structureYard();
const upright = (_x: number, _z: number, out = new Vector3()) => out.set(0, 1, 0);
const { flock, g } = new ChickenCoop(
  { ...farm.context, normal: upright, registerBird() {}, registerFlock() {} },
  site,
  { seed: 7 },
);
models.set('coop', g).set('hens', new Group().add(flock.mesh, flock.legs, flock.tail));

const playground = structureYard();
new PhysicsYard({ ...playground.context, position: new Vector3(), ground: () => 0, recycle() {} });
models.set('yard', playground.scene);

models.set('supply-crate', buildSupplyCrate(createMeshKit(), 'REPAIR'));

// What winter and desert add.
for (const climate of ['arctic', 'desert', 'coast']) {
  const convoy = (['car', 'tanker', 'apc'] as const).map((type, place) => {
    const { g } = buildRoadVehicleModel(road().traffic, type, 0xbba554, climate);
    g.position.x = 8 * place;
    return g;
  });
  models.set(`convoy-${climate}`, new Group().add(...convoy));
  models.set(`truck-${climate}`, buildRoadVehicleModel(road().traffic, 'truck', 0xbba554, climate).g);
}

const far = buildHouse(structureYard().context, site);
far.setDetail(false);
models.set('house-afar', far.g);

// What stands side by side, and each kind of what has several.
for (const [name, build] of Object.entries(SITES)) {
  const place = structureYard();
  build(place.frontier, site);
  if (place.entities.length > 1) models.set(`whole-${name}`, place.scene);
}

// With their lids off.
const opened = structureYard();
buildEveryStructure(opened.frontier);
for (const structure of opened.entities as DestructibleStructure[]) {
  const { kind, parts, g } = structure;
  if (!/^(airport|bunker|cruiser|hangar|house)$/.test(kind)) continue;
  for (const { id, tag } of [...parts.values()]) if (/^(deck|earthCover|ridge|roof)$/.test(tag)) structure.release(id);
  models.set(`${kind}-inside`, g);
}

// Turned towards a tank, opened, burnt out.
const port = structureYard();
port.player.set(-100, 0, 60);
const [gun] = buildSpaceport(port.frontier, site).guns;
const street = road();
const carrier = new RoadVehicle(street.traffic, 0, 0, false, 'apc');
street.player.set(40, 0, 10);
const { arcade } = mischiefYard();
const [engine] = arcade.train!.cars;
engine!.destroy();
const sea = structureYard();
const iceberg = new UnderworldGate(
  { ...sea.context, player: () => sea.player, open() {}, drain() {}, enter() {} },
  { ...site, id: 'underworld', name: '', hint: '', r: 24 },
);
models.set('iceberg', iceberg.g.clone());
iceberg.release(iceberg.core);
iceberg.settle();
for (const { step } of [port, street]) step(2);
for (let second = 0; second < 9; second++) iceberg.update(1);
models.set('airdefense-aimed', gun!.g).set('apc-aimed', carrier.g);
models.set('locomotive-burnt', engine!.g).set('iceberg-open', iceberg.funnel);
const armed = mischiefYard({ ground: riverLand(8) });
armed.arcade.spawnSubmarine();
armed.step(8);
models.set('submarine-armed', armed.arcade.sub!.g);

test.each([...models])('the %s looks as it should', async (name, model) => {
  await expectLook(`structures/${name}`, model, { flies: /^(airship|gondola|helicopter|plane|ufo)$/.test(name) });
});

test('each of them wears as much of every paint as it always has', async () => {
  const lines = [...models].map(([name, model]) => `${name}: ${paintsOf(model)}`);
  await expect(lines.join('\n')).toMatchFileSnapshot('../../pictures/structures/paints.txt');
});

test('and each paint lies where it always has', async () => {
  await expectPlaces('structures/places', models);
});
