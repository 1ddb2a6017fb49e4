import type { ShotEffects } from '../../engine/contracts/effects';
import type { ShotLaunch } from '../../engine/contracts/sub-world';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import { gunRecoil, type TerrainPhysics, Trigger } from '../../engine/library';
import { GameplayRandom } from '../../math/random-streams';
import type { Rounds } from './rounds';

interface GunParts {
  ctx: Pick<HeightfieldWorldContext, 'player' | 'launch' | 'shot' | 'message'>;
  physics: TerrainPhysics;
  rounds: Rounds;
  effects: Pick<ShotEffects, 'muzzle'>;
  /** With more rounds in flight the gun waits, so that clusters in the air have room to open. */
  mostInFlight: number;
  onFired?(launch: ShotLaunch): void;
}

/** Each one splits the physics step. */
const MOST_STEEL = 4;

/** The player's gun in a world on a height field. */
export function heightfieldGun({ ctx, physics, rounds, effects, mostInFlight, onFired }: GunParts): Trigger {
  return new Trigger({
    player: ctx.player,
    recoil: { physics, mass: gunRecoil },
    // A stream of its own: the flat map's must not be drawn from, and a battle can be played again.
    random: new GameplayRandom(1),
    launch: (heavy) => ctx.launch(heavy),
    flash: ({ origin, direction, round }) => effects.muzzle(origin, direction, round),
    hasRoom: (charges) => rounds.shots.length <= mostInFlight && rounds.hasRoomFor(charges),
    hasRoomForSteel: () => physics.kinetics.size < MOST_STEEL,
    message: (text) => ctx.message(text),
    release({ round, origin }, velocity, _pellet, boost) {
      rounds.shot(origin, velocity, round, { boost });
    },
    fired(shot, heavy) {
      onFired?.(shot);
      ctx.shot(heavy);
    },
  });
}
