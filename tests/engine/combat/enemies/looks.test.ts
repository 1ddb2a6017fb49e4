import { type Object3D, Scene } from 'three';
import { test } from 'vitest';
import { buildBombModel } from '../../../../src/engine/combat/enemies/bomber-plane';
import { BurntWrecks } from '../../../../src/engine/combat/enemies/burnt-wrecks';
import { buildSupplyCrate, supplyTypes } from '../../../../src/engine/combat/enemies/supply-crate';
import { createMeshKit } from '../../../../src/models/kit/mesh-kit';
import { expectPlaces } from '../../../play/paints';
import { expectLook } from '../../../play/picture';
import { levelTerrain } from '../../level-terrain';

test('burnt hulls, bombs and supplies look as they always have, and wear each paint where they did', async () => {
  const kit = createMeshKit();
  const hulls: Object3D[] = [];
  new BurntWrecks(new Scene(), hulls, levelTerrain()).leave({ x: 0, y: 0, z: 0 }, 0);
  const [hull] = hulls;
  await expectLook('tanks/burnt-hull', hull!, { flies: true });
  await expectPlaces('tanks/enemy-things', [
    ['burnt hull', hull!],
    ['bomb', buildBombModel(kit)],
    ...supplyTypes.map((type) => [`${type} crate`, buildSupplyCrate(kit, type)] as const),
  ]);
});
