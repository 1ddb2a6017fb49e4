import { test } from 'vitest';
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
