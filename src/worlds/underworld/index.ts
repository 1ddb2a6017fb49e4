import type { UnderworldContext } from '../../engine/contracts/world-context';
import { Underworld } from './underworld';

export { Underworld };

export async function loadUnderworld(ctx: UnderworldContext): Promise<Underworld> {
  return new Underworld(ctx);
}
