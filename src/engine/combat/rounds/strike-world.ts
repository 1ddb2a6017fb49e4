import type { Vector3 } from 'three';
import type { EntityContact, GameEntity, HittablePart } from '../../contracts/game-entity';
import type { BodyKit } from '../../contracts/physics-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Explode } from '../../contracts/structure-context';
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
export type Trigger = 'contact' | 'fuse' | 'steel';

export interface Burst {
  trigger: Trigger;
  point: Vector3;
  /** Absent on the ground and on the player. */
  entity?: GameEntity;
  /** Its armour answers the round, and the blast spares it. */
  tank?: Tank;
  /** The flying target that takes the full damage. */
  direct?: GameEntity;
}

/** A world in which rounds strike. The rules are the same everywhere; visuals, sounds and records are its own. */
export interface StrikeWorld<Shot extends ShotRecord = ShotRecord> {
  readonly battle: {
    readonly player: PlayerRecord;
    readonly physics: Pick<BodyKit, 'tank'>;
    readonly explode: Explode;
  };
  readonly hitReport: HitReporter;
  readonly chains: { root(): number };

  openCluster(shot: Shot, point: Vector3): void;
  onEmbed(shot: Shot, point: Vector3): void;
  /** No result: the tank is dead, or nothing can hurt it. */
  onTankHit(shot: Shot, tank: Tank, result: TankHitResult | undefined, point: Vector3, trigger: Trigger): void;
  /** Without a part it was a tank. */
  onPierce(shot: Shot, point: Vector3, through?: { entity: GameEntity; part: HittablePart }): void;
  onRicochet(shot: Shot, point: Vector3, off: 'tank' | 'rock'): void;
  /** It has gone through its last target, and ends without an explosion. */
  onSpent(shot: Shot, point: Vector3): void;
  /** Before anything is hurt. A steel round's body has to leave the physics here. */
  onBurst(shot: Shot, burst: Burst): void;
  afterBlast(shot: Shot, point: Vector3, damage: number): void;
}
