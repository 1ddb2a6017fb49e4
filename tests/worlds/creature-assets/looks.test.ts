import { test } from 'vitest';
import { CreatureRig, preloadUnderworldActors } from '../../../src/worlds/creature-assets';
import { loadDrawnModel } from '../../play/drawn-files';
import { expectLook } from '../../play/picture';

await preloadUnderworldActors(loadDrawnModel);

test.each(['spider', 'bat', 'demon'] as const)('the %s looks as it should', async (id) => {
  await expectLook(`creatures/${id}`, new CreatureRig(id).g);
});
