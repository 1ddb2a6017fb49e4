import type { FlatGame } from '../runtime/start/flat-game';
import { blastMembers } from './blast-members';
import { captureMembers } from './capture-members';
import { cellWorldMembers } from './cell-world-members';
import { combatMembers } from './combat-members';
import { combatProbe } from './combat-probe';
import { globeMembers } from './globe-members';
import { groundMembers } from './ground-members';
import { landmarkMembers } from './landmark-members';
import { layerMembers } from './layer-members';
import { natureMembers } from './nature-members';
import { performanceMembers } from './performance-members';
import { roundMembers } from './round-members';
import { runMembers } from './run-members';
import { sceneSetups } from './scene-setups';
import { setPieceMembers } from './set-piece-members';
import { structureMembers } from './structure-members';
import { tankMembers } from './tank-members';
import { underworldMembers } from './underworld-members';
import { viewMembers } from './view-members';
import { yardMembers } from './yard-members';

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
    ...captureMembers(game),
    ...groundMembers(game),
    ...natureMembers(game),
    ...structureMembers(game),
    ...landmarkMembers(game),
    ...performanceMembers(game),
    ...setPieceMembers(game),
    ...yardMembers(game),
    ...roundMembers(game),
    ...viewMembers(game),
    ...tankMembers(game),
    ...blastMembers(game),
    ...sceneSetups(game),
  };
}

export type Inspection = ReturnType<typeof createInspection>;
