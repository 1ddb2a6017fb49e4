import { RAIL_X } from '../../flat-world/ground/rail/straight-rail';
import { WorldBoundary } from '../../flat-world/sites/world-boundary';
import { StructureContexts } from '../state/structure-contexts';
import { composeAirship } from './compose-airship';
import { composeCoop } from './compose-coop';
import { sendShaders } from './compose-drawer';
import { composeDrawnGround } from './compose-drawn-ground';
import { composeGate } from './compose-gate';
import { composePopulation, settlePopulation } from './compose-population';
import { composeScenery } from './compose-scenery';
import { composeYard } from './compose-yard';
import type { FlatGame } from './flat-game';
import { levelCrossings } from './level-crossings';

/** What fills the land. Everybody finds ground and room as those before him have left them. */
const STEPS: readonly ((game: FlatGame) => void)[] = [
  composePopulation,
  composeCoop,
  composeBoundary,
  composeAirship,
  composeGate,
  levelCrossings,
  settlePopulation,
  composeDrawnGround,
  composeScenery,
  composeYard,
];

export function composeMap(game: FlatGame): void {
  game.contexts = new StructureContexts(game);
  for (const step of STEPS) {
    step(game);
    sendShaders(game);
  }
}

function composeBoundary(game: FlatGame): void {
  const { half, halfZ, railRoute } = game.terrain;
  game.boundary = new WorldBoundary(game.physics, game.stage.scene, {
    half,
    halfZ,
    height: (x, z) => game.terrain.terrainHeight(x, z),
    railX: RAIL_X,
    closedRail: railRoute !== undefined,
  });
}
