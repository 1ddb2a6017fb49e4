import { Mesh, MeshLambertMaterial } from 'three';
import { test } from 'vitest';
import { faunaShapes } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-bodies';
import { FAUNA_KINDS } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-kinds';
import { FaunaRig } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-rig';
import { PLANT_FORMS } from '../../../../src/worlds/cell-planet-world/shell/view/undergrowth/plant-forms';
import { expectLook } from '../../../play/picture';

test.each(FAUNA_KINDS)('the $kind looks as it should', async ({ kind }) => {
  await expectLook(`planet/${kind}`, new FaunaRig(kind, faunaShapes(1)).root);
});

test.each(Object.entries(PLANT_FORMS))('%s look as they should', async (name, form) => {
  await expectLook(`planet/${name}`, new Mesh(form(false), new MeshLambertMaterial({ vertexColors: true })));
});
