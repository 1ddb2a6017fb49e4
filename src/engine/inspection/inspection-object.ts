import type { FlatGame } from '../runtime/start/flat-game';
import { layerMembers } from './layer-members';
import { runMembers } from './run-members';
import { tankMembers } from './tank-members';

/**
 * What a developer or a test reads and changes of the running game, from the page's console. Nothing in the game calls
 * it, and it keeps nothing of its own. Points are [x, y, z] in metres, times seconds, angles radians.
 */
export function createInspection(game: FlatGame) {
  return { ...runMembers(game), ...layerMembers(game), ...tankMembers(game) };
}

export type Inspection = ReturnType<typeof createInspection>;
