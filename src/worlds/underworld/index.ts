import type { UnderworldContext } from '../../engine/contracts/world-context';
import { preloadUnderworldActors } from '../creature-assets';
import { Underworld } from './underworld';

export { Underworld };

export async function loadUnderworld(ctx: UnderworldContext): Promise<Underworld> {
  await preloadUnderworldActors(ctx.supplies.loadModel);
  return new Underworld(ctx);
}
