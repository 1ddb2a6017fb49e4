import { Mesh, type Object3D } from 'three';
import { test } from 'vitest';
import { buildSupplyCrate } from '../../../src/engine/combat/enemies/supply-crate';
import { Airship } from '../../../src/engine/structures/aircraft/airship';
import {
  CHICKEN_BODY_PARTS,
  chickenMaterial,
  ROOSTER_TAIL_PARTS,
} from '../../../src/engine/structures/flock/chicken-models';
import { RoadVehicle } from '../../../src/engine/structures/vehicles/road-vehicle';
import { createMeshKit } from '../../../src/models/kit/mesh-kit';
import { expectLook } from '../../play/picture';
import { buildEveryStructure } from './every-structure';
import { mischiefYard, riverLand } from './set-pieces/mischief-yard';
import { structureYard } from './structure-yard';
import { road } from './vehicles/road';

const { frontier, entities } = structureYard();
buildEveryStructure(frontier);
const models = new Map(entities.map(({ kind, g }) => [kind as string, g as Object3D]));
models.set('airship', new Airship(frontier, { x: 0, y: 0, z: 0 }, { half: 200, seed: 7 }).g);
for (const type of ['car', 'truck', 'tanker', 'apc'] as const) {
  models.set(type, new RoadVehicle(road().traffic, 0, 0, false, type).g);
}
const [locomotive, wagon] = mischiefYard().arcade.train!.cars;
models.set('locomotive', locomotive!.g).set('wagon', wagon!.g);
const { arcade } = mischiefYard({ ground: riverLand(8) });
arcade.spawnSubmarine();
models.set('submarine', arcade.sub!.g);
models.set('supply-crate', buildSupplyCrate(createMeshKit(), 'REPAIR'));
for (const [name, parts] of Object.entries({ chicken: CHICKEN_BODY_PARTS, 'rooster-tail': ROOSTER_TAIL_PARTS })) {
  models.set(name, new Mesh(parts, chickenMaterial));
}

test.each([...models])('the %s looks as it should', async (name, model) => {
  await expectLook(`structures/${name}`, model, { flies: name === 'airship' });
});
