/*
 * Turns one pull of the trigger into a launched shot, or into a refusal. `fire` first passes the
 * guards for state, reload and room, then charges the reload, spawns the pellets, and last applies
 * recoil, dust and the `fire` event. The limits and the list of rounds belong to the projectile
 * runtime.
 */
import { Vector3 } from 'three';
import { chargesOf, HEAVY_RECOIL, RECOIL } from '../../../engine/library';
import { GameplayRandom } from '../../../math/random-streams';
import { toTriple } from '../../../math/vectors';
import type { GlobeCombatRuntime } from '../battle/combat-runtime';
import type { GlobeHost } from '../world/collaborators';
import type { GlobeProjectileRuntime } from './projectile-runtime';

/** What the supplies do while they last. */
const DOUBLE_DAMAGE = 2;
/**
 * A factor on the reload time: a reload of 4 becomes 2.2.
 */
const RAPID_RELOAD = 0.55;
/** A shot leaves no more of the aim's steadiness. */
const SHAKEN = 0.26;

/** The player's two triggers. */
export class PlayerShot {
  /**
   * Seeded from the world's seed, so equal seeds and equal shots give equal scatter.
   */
  private readonly random: GameplayRandom;

  constructor(
    private readonly host: GlobeHost,
    private readonly combat: Pick<GlobeCombatRuntime, 'projectileFX' | 'fireAndDust'>,
    private readonly rounds: GlobeProjectileRuntime,
  ) {
    this.random = new GameplayRandom(host.ctx.seed + 1);
  }

  /** True when a shot left the muzzle. */
  fire(heavy: boolean): boolean {
    const { host, combat, rounds, random } = this;
    const { ctx, player, physics, status } = host;
    if (ctx.paused() || !status.active || !player.alive || (heavy ? player.heavy : player.reload) > 0) return false;
    const { round, origin, direction, velocity } = host.gun.launch(heavy);
    const { pellets = 1, spread = 0 } = round;
    combat.projectileFX.muzzle(origin, direction, round);
    // All pellets must fit at once. With 38 of 42 charges in flight, 5 pellets of one charge make
    // 43 and the shot is refused. Both limits are tested before the reload starts, so a refusal
    // costs the player no waiting time.
    if (rounds.budget() + pellets * chargesOf(round) > rounds.maxShots) return this.refuse('ДАЙ ЗАРЯДАМ ПРИЗЕМЛИТЬСЯ');
    if (round.kinetic && physics.kinetics.size >= rounds.pearLimit) return this.refuse('ДАЙ ГРУШАМ ПРИЗЕМЛИТЬСЯ');

    const boost = player.doubleT > 0 ? DOUBLE_DAMAGE : 1;
    const damage = round.damage * boost;
    const reload = round.reload * (player.rapidT > 0 ? RAPID_RELOAD : 1);
    // The running timer and its full length are set together, so that the one can be read as a
    // share of the other.
    if (heavy) player.heavy = player.heavyMax = reload;
    else player.reload = player.reloadMax = reload;
    // The minimum can only lower the value: 1 falls to 0.26, while 0.1 stays.
    player.settle = Math.min(player.settle, SHAKEN);
    host.shot();
    ctx.cancelTrackRepair();

    // What remains once the round's own muzzle speed is taken off the launch velocity. With a unit
    // direction, 820 straight ahead at a round speed of 800 leaves 20, which each pellet then gets
    // on top.
    const carried = velocity.clone().addScaledVector(direction, -round.velocity);
    const scatter = (): number => random.range(-spread, spread);
    for (let pellet = 0; pellet < pellets; pellet++) {
      const way = direction.clone();
      // The first pellet flies true. `setLength` comes after the scatter, so a bent direction
      // changes the heading but not the muzzle speed.
      if (pellet > 0) way.add(new Vector3(scatter(), scatter(), scatter()));
      way.setLength(round.velocity).add(carried);
      const shot = rounds.spawnProjectile({
        position: origin,
        velocity: way,
        owner: 'p',
        ammo: round,
        damage,
        boost,
        ignoreEntity: player,
      });
      if (pellet === 0) rounds.lastPlayerShot = shot;
    }

    // A heavy shot has a fixed recoil mass; a kinetic round uses its own mass if it has one.
    const mass = heavy ? HEAVY_RECOIL : round.kinetic ? (round.mass ?? RECOIL) : RECOIL;
    // The push goes against the direction of fire and is given once, whatever the number of
    // pellets.
    physics.impulse(physics.tank, origin, direction.clone().multiplyScalar(-round.velocity * mass));
    player.rec = 1;
    combat.fireAndDust.muzzle(origin, direction);
    if (heavy) ctx.tone(70, 30, 0.6, 0.5, 'sine');
    const launch = { origin: toTriple(origin), velocity: toTriple(velocity) };
    rounds.event({ type: 'fire', ammo: round.id, heavy, pellets, damage, radius: round.radius, reload, ...launch });
    return true;
  }

  /**
   * The literal type `false` lets `fire` return the message call directly.
   */
  private refuse(why: string): false {
    this.host.ctx.message(why);
    return false;
  }
}
