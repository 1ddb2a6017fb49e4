import { RAIL_X } from '../../flat-world/ground/rail/straight-rail';
import { ArcadeWorld } from '../../structures/set-pieces/set-piece-director';
import { createArcadeContext } from '../state/arcade-context';
import { RewardBanner } from '../state/reward-banner';
import type { FlatGame } from './flat-game';

/** The train, and everything else that moves without being asked. */
export function composeSetPieces(game: FlatGame): void {
  const { host, session, battle, terrain } = game;
  const context = createArcadeContext({
    battle,
    terrain,
    forms: host.forms,
    banner: new RewardBanner(host),
    railX: RAIL_X,
    railRoute: terrain.railRoute,
  });
  game.arcade = new ArcadeWorld(context, { enabled: session.mode !== 'tasks' });
}
