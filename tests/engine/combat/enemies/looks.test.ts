import { type Object3D, Scene } from 'three';
import { test } from 'vitest';
import { buildBombModel } from '../../../../src/engine/combat/enemies/bomber-plane';
import { BurntWrecks } from '../../../../src/engine/combat/enemies/burnt-wrecks';
import { buildSupplyCrate, supplyTypes } from '../../../../src/engine/combat/enemies/supply-crate';
import { createMeshKit } from '../../../../src/models/kit/mesh-kit';
import { expectPlaces } from '../../../play/paints';
import { levelTerrain } from '../../level-terrain';

test('burnt hulls, bombs and supplies wear each paint where they always have', async () => {
  const kit = createMeshKit();
  const hulls: Object3D[] = [];
  new BurntWrecks(new Scene(), hulls, levelTerrain()).leave({ x: 0, y: 0, z: 0 }, 0);
  await expectPlaces('tanks/enemy-things', [
    ...hulls.map((hull) => ['burnt hull', hull] as const),
    ['bomb', buildBombModel(kit)],
    ...supplyTypes.map((type) => [`${type} crate`, buildSupplyCrate(kit, type)] as const),
  ]);
});
