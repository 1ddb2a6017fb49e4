import { Vector3 } from 'three';
import type { ShotEffects } from '../../engine/contracts/effects';
import type { ShotLaunch } from '../../engine/contracts/sub-world';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import { CLUSTER_CHARGES, HEAVY_RECOIL, RECOIL, type TerrainPhysics } from '../../engine/library';
import { GameplayRandom } from '../../math/random-streams';
import type { Rounds } from './rounds';

interface GunParts {
  ctx: Pick<HeightfieldWorldContext, 'player' | 'launch' | 'shot'>;
  physics: TerrainPhysics;
  rounds: Rounds;
  effects: Pick<ShotEffects, 'muzzle'>;
  /** With more rounds in flight the gun waits, so that clusters in the air have room to open. */
  mostInFlight: number;
  onFired?(launch: ShotLaunch): void;
}

/** Each one splits the physics step. */
const MOST_PEARS = 4;

const drift = new Vector3();
const velocity = new Vector3();

/** The player's gun in a world on a height field. */
export class Gun {
  /** A stream of its own: the flat map's must not be drawn from, and a battle can be played again. */
  private readonly random = new GameplayRandom(1);

  constructor(private readonly parts: GunParts) {}

  /** False, and nothing spent, when it refuses. */
  fire(heavy = false): boolean {
    const { ctx, physics, rounds, effects, mostInFlight, onFired } = this.parts;
    const { player } = ctx;
    if (!player.alive || rounds.shots.length > mostInFlight || (heavy ? player.heavy : player.reload) > 0) return false;
    const launch = ctx.launch(heavy);
    const { round, origin, direction } = launch;
    if (!rounds.hasRoomFor(round.cluster ? CLUSTER_CHARGES : round.pellets)) return false;
    if (round.kinetic && physics.kinetics.size >= MOST_PEARS) return false;

    effects.muzzle(origin, direction, round);
    onFired?.(launch);
    this.release(launch);
    if (heavy) player.heavy = player.heavyMax = round.reload;
    else player.reload = player.reloadMax = round.reload;
    player.rec = 1;
    ctx.shot();
    velocity.copy(direction).multiplyScalar(-round.velocity * (heavy ? HEAVY_RECOIL : RECOIL));
    if (physics.tank) physics.impulse(physics.tank, origin, velocity);
    return true;
  }

  /** The first pellet flies true; every one carries the tank's own motion. */
  private release({ round, origin, direction, velocity: launched }: ShotLaunch): void {
    drift.copy(launched).addScaledVector(direction, -round.velocity);
    for (let pellet = 0; pellet < round.pellets; pellet++) {
      velocity.copy(direction);
      if (pellet > 0) {
        velocity.x += this.random.range(-round.spread, round.spread);
        velocity.y += this.random.range(-round.spread, round.spread);
      }
      this.parts.rounds.shot(origin, velocity.setLength(round.velocity).add(drift), round);
    }
  }
}
