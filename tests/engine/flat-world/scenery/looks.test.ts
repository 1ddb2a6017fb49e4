import { type BufferGeometry, DoubleSide, Group, Mesh, MeshLambertMaterial } from 'three';
import { test } from 'vitest';
import { FORM_IDS, FORMS, farBush } from '../../../../src/engine/flat-world/scenery/land-flora/forms';
import { Leaves } from '../../../../src/engine/flat-world/scenery/leaves';
import { NatureProp } from '../../../../src/engine/flat-world/scenery/nature-prop';
import { NATURE_PROP_TYPES, type NaturePropType } from '../../../../src/engine/flat-world/scenery/nature-prop-types';
import { buildTreeModel } from '../../../../src/engine/flat-world/scenery/tree-models';
import { TREE_SPECIES, type TreeSpecies } from '../../../../src/engine/flat-world/scenery/tree-species';
import { bakeDetails } from '../../../../src/models/details/detail-boxes';
import { meshesUnder } from '../../../../src/models/kit/meshes-under';
import { expectLook } from '../../../play/picture';
import { structureYard } from '../../structures/structure-yard';

test.each(Object.keys(TREE_SPECIES) as TreeSpecies[])('a tree of the kind "%s" looks as it should', async (species) => {
  await expectLook(`trees/${species}`, buildTreeModel({ species, height: 10, random: () => 0.5 }).g);
});

test.each(Object.keys(NATURE_PROP_TYPES) as NaturePropType[])('a %s looks as it should', async (type) => {
  const prop = new NatureProp(structureYard().context, { x: 0, y: 0, z: 0, yaw: 0, type, seed: 1 });
  for (const mesh of meshesUnder(prop.g)) bakeDetails(mesh);
  await expectLook(`props/${type}`, prop.g);
});

/** As the undergrowth's shader paints it, in a plant's own white. */
function plant(form: BufferGeometry): Mesh {
  form.setAttribute('color', form.getAttribute('paint'));
  return new Mesh(form, new MeshLambertMaterial({ vertexColors: true, side: DoubleSide }));
}

test.each(FORM_IDS)('the plant form "%s" looks as it should, close by and from afar', async (id) => {
  const [near, far] = [false, true].map((isFar) => plant(FORMS[id].build(isFar)));
  far!.position.set(2.4, 0, -2.4);
  await expectLook(`plants/${id}`, new Group().add(near!, far!));
});

test('bushes of a few pixels look as they should', async () => {
  await expectLook('plants/far-bush', plant(farBush()));
});

test('crowns, boughs, palm leaves and hedges are covered with leaves', async () => {
  for (const [index, { geometry }] of [...new Leaves().forms.values()].entries()) {
    const leafy = new Mesh(geometry, new MeshLambertMaterial({ side: DoubleSide }));
    await expectLook(`plants/leaves-${['crown', 'cone', 'frond', 'hedge'][index]}`, leafy);
  }
});
