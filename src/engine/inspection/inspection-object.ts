import type { FlatGame } from '../runtime/start/flat-game';
import { cellWorldMembers } from './cell-world-members';
import { combatMembers } from './combat-members';
import { combatProbe } from './combat-probe';
import { globeMembers } from './globe-members';
import { groundMembers } from './ground-members';
import { layerMembers } from './layer-members';
import { natureMembers } from './nature-members';
import { roundMembers } from './round-members';
import { runMembers } from './run-members';
import { tankMembers } from './tank-members';
import { underworldMembers } from './underworld-members';
import { viewMembers } from './view-members';

/**
 * What a developer or a test reads and changes of the running game, from the page's console. Nothing in the game calls
 * it, and it keeps nothing of its own. Points are [x, y, z] in metres, times seconds, angles radians.
 */
export function createInspection(game: FlatGame) {
  return {
    ...runMembers(game),
    ...combatMembers(game),
    ...combatProbe(game),
    ...layerMembers(game),
    ...underworldMembers(game),
    ...cellWorldMembers(game),
    ...globeMembers(game),
    ...groundMembers(game),
    ...natureMembers(game),
    ...roundMembers(game),
    ...viewMembers(game),
    ...tankMembers(game),
  };
}

export type Inspection = ReturnType<typeof createInspection>;
