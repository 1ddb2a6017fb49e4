import type { Vector3 } from 'three';
import type { EntityContact, GameEntity } from '../../contracts/game-entity';
import type { PlayerRecord } from '../../contracts/player-record';
import type { TankHitResult } from '../../contracts/tank-hit';
import type { HitReporter } from '../../contracts/world-context';
import type { ShotRecord, Tank } from './shot-record';

export interface StrikeContact extends EntityContact {
  /** "pl" is the player's tank; any other word is the ground. */
  hit: GameEntity | string;
  /** The round bursts in the air beside a flying target. */
  proximity?: boolean;
}

/** What sets a round off: a contact in flight, a fuse that has burnt, or the first touch of a steel body. */
export type BurstCause = 'contact' | 'fuse' | 'steel';

export interface Burst {
  trigger: BurstCause;
  point: Vector3;
  /** Absent for a steel body. */
  contact?: StrikeContact;
  /** Absent on the ground and on the player. */
  entity?: GameEntity;
  /** Its armour answers the round, and the blast spares it. */
  tank?: Tank;
  /** The flying target that takes the full damage. */
  direct?: GameEntity;
}

/** Where the worlds differ in what a round does to the thing that it has met. */
export interface StrikeRules<Shot extends ShotRecord = ShotRecord> {
  /** Whether a piercing round goes through it. Of a tank its armour decides that. */
  isPierced(target: GameEntity, contact: StrikeContact): boolean;
  /** At the last thing that it can pierce it also explodes, instead of just ending there. */
  explodesWhenSpent: boolean;
  /** Whether a round that waits for its fuse goes along with what it is stuck in. */
  ridesOnTargets: boolean;
  /** Whether the hit report compares this target before and after; others report themselves. */
  isReported(target: GameEntity, shot: Shot): boolean;
  /** How far from the point of contact a round flies on, or opens, m. */
  clearance: {
    /** Behind what it went through. */
    pierced: number;
    /** Off the armour that it glanced off. */
    ricochet: number;
    /** In front of what a cluster round has struck, so that its charges have room. */
    opening: number;
  };
}

/** A world in which rounds strike. The mechanism is the same everywhere; visuals, sounds and records are its own. */
export interface StrikeWorld<Shot extends ShotRecord = ShotRecord> {
  readonly rules: StrikeRules<Shot>;
  /** Its player may be made after the world. */
  readonly battle: { readonly player: PlayerRecord };
  readonly hitReport: HitReporter;
  readonly damagePlayer: PlayerRecord['damage'];
  /** Absent where nobody follows what a round sets off. */
  readonly chains?: { root(): number };

  openCluster(shot: Shot, point: Vector3): void;
  /** Before anything comes of it. */
  onContact?(shot: Shot, contact: StrikeContact): void;
  onEmbed?(shot: Shot, point: Vector3): void;
  /** No result: the tank is dead, or nothing can hurt it. */
  onTankHit?(shot: Shot, tank: Tank, result: TankHitResult | undefined, point: Vector3, trigger: BurstCause): void;
  /** Without a target it was a tank. */
  onPierce(shot: Shot, contact: StrikeContact, target?: GameEntity): void;
  onRicochet?(shot: Shot, point: Vector3, off: 'tank' | 'rock'): void;
  /** It has gone through its last target, and ends without an explosion. */
  onSpent?(shot: Shot, point: Vector3): void;
  /** Before anything is hurt. A steel round's body has to leave the physics here. */
  onBurst(shot: Shot, burst: Burst): void;
  /** The blast, and the fire that burning ammunition leaves. */
  explode(shot: Shot, burst: Burst): void;
}
