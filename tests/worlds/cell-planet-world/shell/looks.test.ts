import { test } from 'vitest';
import { faunaShapes } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-bodies';
import { FAUNA_KINDS } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-kinds';
import { FaunaRig } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-rig';
import { expectLook } from '../../../play/picture';

test.each(FAUNA_KINDS)('the $kind looks as it should', async ({ kind }) => {
  await expectLook(`planet/${kind}`, new FaunaRig(kind, faunaShapes(1)).root);
});
