/*
 * Ties the library's `Trigger` to the globe: the trigger gets the launch data, the limits on
 * rounds in flight and the effects as callbacks. `release` puts a single pellet into flight, while
 * `fired` handles what belongs to the shot as a whole, such as the muzzle dust and the `fire`
 * event. The round list stays with its owner and is reached only through `LoadedRounds`.
 */
import { roundRecoil, Trigger } from '../../../engine/library';
import { GameplayRandom } from '../../../math/random-streams';
import { toTriple } from '../../../math/vectors';
import type { ShotSpec } from '../battle/combat-callbacks';
import type { GlobeCombatRuntime } from '../battle/combat-runtime';
import type { GlobeHost } from '../world/collaborators';
import type { GlobeShot, RoundEvent } from './globe-shot';

/** The rounds in flight, as the gun uses them. */
interface LoadedRounds {
  /**
   * The ceiling for `budget()`, which counts charges rather than shots.
   */
  readonly maxShots: number;
  readonly pearLimit: number;
  lastPlayerShot: GlobeShot | null;
  budget(): number;
  spawnProjectile(spec: ShotSpec): GlobeShot | null;
  event(record: RoundEvent): void;
}

/** The player's gun on the globe. */
export function globeGun(
  host: GlobeHost,
  combat: Pick<GlobeCombatRuntime, 'projectileFX' | 'fireAndDust'>,
  rounds: LoadedRounds,
): Trigger {
  const { ctx, player, physics, gun } = host;
  return new Trigger({
    player,
    recoil: { physics, mass: roundRecoil },
    random: new GameplayRandom(ctx.seed + 1),
    launch: (heavy) => gun.launch(heavy),
    flash: ({ origin, direction, round }) => combat.projectileFX.muzzle(origin, direction, round),
    hasRoom: (charges) => rounds.budget() + charges <= rounds.maxShots,
    // Strictly below the limit, since one more body must still fit; `hasRoom` adds the new charges
    // first and may therefore reach its limit exactly.
    hasRoomForSteel: () => physics.kinetics.size < rounds.pearLimit,
    message: (text) => ctx.message(text),
    release({ round, origin }, velocity, pellet, boost) {
      // The damage is already multiplied here. `boost` still travels with the shot, because the
      // charges of a cluster work out their damage afresh from it.
      const damage = round.damage * boost;
      const own = { owner: 'p', ignoreEntity: player } as const;
      const shot = rounds.spawnProjectile({ ...own, position: origin, velocity, ammo: round, damage, boost });
      // Only the first pellet is remembered, so a spread shot does not hand over its last one. The
      // value is null if the spawn was refused.
      if (pellet === 0) rounds.lastPlayerShot = shot;
    },
    fired({ round, origin, direction, velocity }, heavy) {
      host.shot(heavy);
      combat.fireAndDust.muzzle(origin, direction);
      const { id, pellets, damage, radius } = round;
      const reload = heavy ? player.heavyMax : player.reloadMax;
      const launch = { origin: toTriple(origin), velocity: toTriple(velocity) };
      rounds.event({ type: 'fire', ammo: id, heavy, pellets, damage, radius, reload, ...launch });
    },
  });
}
