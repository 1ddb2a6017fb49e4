import type { SetPieces } from '../../contracts/set-pieces';
import type { LaserControl } from '../../contracts/sub-world';
import type { FlatGame } from './flat-game';

const counters = {
  trains: 0,
  rockfalls: 0,
  submarines: 0,
  disarmed: 0,
  launches: 0,
  interceptions: 0,
  detonations: 0,
  environmentKills: 0,
  maxCombo: 0,
};

export function quietSetPieces(): SetPieces {
  return {
    preStep() {},
    update() {},
    wave() {},
    spawnSubmarine: () => false,
    pending: false,
    train: null,
    sub: null,
    torpedoes: [],
    focus: null,
    pointOf: () => null,
    hud: () => null,
    markers: () => [],
    state: () => ({ train: null, submarine: null }),
    counters,
  };
}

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
