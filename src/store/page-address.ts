import type { PlayMode } from '../catalogues/ids';
import { isMapId } from '../catalogues/maps';

interface WorldUrlOptions {
  mode?: PlayMode;
  /** Asks for the tutorial; only the classic map's operations have it. */
  firstMinute?: boolean;
}

/** The address that starts the game on a map; everything else in the address stays. */
export function buildWorldUrl(address: URL | string, world: string, options: WorldUrlOptions = {}): URL {
  if (!isMapId(world)) throw new Error(`Unknown map selection: ${world}`);
  const { mode = 'campaign', firstMinute = false } = options;
  const next = new URL(address);
  const query = next.searchParams;
  query.set('world', world);
  query.set('mode', world === 'arcade-globe' ? 'sandbox' : mode);
  if (world === 'arcade-globe') query.delete('operation');
  if (firstMinute && world === 'classic' && mode === 'operations') query.set('intro', '1');
  else query.delete('intro');
  return next;
}

/** The address that starts the cell planet's operation. */
export function cellOrbitUrl(address: URL | string): URL {
  const next = buildWorldUrl(address, 'wide', { mode: 'operations' });
  next.searchParams.set('operation', 'cell-orbit');
  return next;
}
