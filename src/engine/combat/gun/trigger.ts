import { Vector3 } from 'three';
import type { RoundSpec } from '../../../catalogues/round-spec';
import type { GameRandom } from '../../../math/random-streams';
import type { BodyKit } from '../../contracts/physics-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { ShotLaunch } from '../../contracts/sub-world';
import { chargesOf } from '../rounds/round-budget';

/** What a supply makes of a shot. */
const DOUBLE_DAMAGE = 2;
const RAPID_RELOAD = 0.55;
/** How steady a shot leaves the gun, 0..1. */
const SHAKEN = 0.26;

interface Recoil {
  readonly physics: Pick<BodyKit, 'tank' | 'impulse'>;
  /** Push on the tank per m/s of muzzle speed, kg. */
  mass(round: RoundSpec, heavy: boolean): number;
}

/** What the trigger asks of the world in which it is pulled. */
export interface GunWorld {
  readonly player: PlayerRecord;
  readonly random: Pick<GameRandom, 'range'>;
  /** Where the hull feels a shot. */
  readonly recoil?: Recoil;
  launch(heavy: boolean): ShotLaunch;
  /** What is seen at the muzzle, also when the shot is refused. */
  flash(shot: ShotLaunch): void;
  /** Whether so many more charges may fly. */
  hasRoom(charges: number): boolean;
  /** Whether one more steel round may. */
  hasRoomForSteel(): boolean;
  message(text: string): void;
  /** Puts a pellet in flight; 0 is the first, and `boost` a factor on its damage. The velocity is good for this call only. */
  release(shot: ShotLaunch, velocity: Vector3, pellet: number, boost: number): void;
  /** The shot is away: it is heard, counted and followed. */
  fired(shot: ShotLaunch, heavy: boolean): void;
}

const drift = new Vector3();
const velocity = new Vector3();

/** The trigger of the player's gun, in any world. */
export class Trigger {
  constructor(private readonly world: GunWorld) {}

  /** False, and nothing loaded anew, when no shot leaves the muzzle. */
  pull(heavy = false): boolean {
    const { world } = this;
    const { player } = world;
    if (!player.alive || (heavy ? player.heavy : player.reload) > 0) return false;
    const shot = world.launch(heavy);
    const { round, origin, direction } = shot;
    world.flash(shot);
    if (!world.hasRoom(round.pellets * chargesOf(round))) return this.refuse('ДАЙ ЗАРЯДАМ ПРИЗЕМЛИТЬСЯ');
    if (round.kinetic && !world.hasRoomForSteel()) return this.refuse('ДАЙ ГРУШАМ ПРИЗЕМЛИТЬСЯ');

    const seconds = round.reload * (player.rapidT > 0 ? RAPID_RELOAD : 1);
    if (heavy) player.heavy = player.heavyMax = seconds;
    else player.reload = player.reloadMax = seconds;
    player.settle = Math.min(player.settle, SHAKEN);
    player.rec = 1;
    this.release(shot);
    if (world.recoil?.physics.tank) {
      const { physics, mass } = world.recoil;
      velocity.copy(direction).multiplyScalar(-round.velocity * mass(round, heavy));
      physics.impulse(world.recoil.physics.tank, origin, velocity);
    }
    world.fired(shot, heavy);
    return true;
  }

  /** The first pellet flies true; every one carries the tank's own motion. */
  private release(shot: ShotLaunch): void {
    const { player, random } = this.world;
    const { round, direction, velocity: launched } = shot;
    const { spread } = round;
    const boost = player.doubleT > 0 ? DOUBLE_DAMAGE : 1;
    drift.copy(launched).addScaledVector(direction, -round.velocity);
    for (let pellet = 0; pellet < round.pellets; pellet++) {
      velocity.copy(direction);
      if (pellet > 0) {
        velocity.x += random.range(-spread, spread);
        velocity.y += random.range(-spread, spread);
        velocity.z += random.range(-spread, spread);
        velocity.normalize();
      }
      this.world.release(shot, velocity.multiplyScalar(round.velocity).add(drift), pellet, boost);
    }
  }

  private refuse(why: string): false {
    this.world.message(why);
    return false;
  }
}
