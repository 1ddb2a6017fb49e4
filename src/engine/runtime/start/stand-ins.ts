import type { LaserControl } from '../../contracts/sub-world';
import type { FlatGame } from './flat-game';

const laser: LaserControl = {
  phase: 'idle',
  setHeld: () => false,
  cancel: () => false,
  update() {},
  state: () => ({ phase: 'idle', chargeProgress: 0, cooldown: 0, held: false }),
};

export function composeStandIns(game: FlatGame): void {
  game.makeSurfaceLaser = () => laser;
  game.transferLaserState = (_from, to) => to;
  game.lineOfSight = (from, to) => game.terrain.segmentAboveGround(from, to);
  game.fractureActor = () => undefined;
  game.makeAirlift = () => {
    throw new Error('This build has no helicopter');
  };
}
