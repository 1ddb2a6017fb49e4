import type { Body } from 'cannon-es';
import type { Object3D, Quaternion, Vector3 } from 'three';
import type { RoundSpec } from '../../../catalogues/round-spec';
import type { Triple } from '../../../math/vectors';
import type { EnemyTankEntity, ShotOwner } from '../../contracts/battle-context';
import type { GameEntity } from '../../contracts/game-entity';
import type { PlayerRecord } from '../../contracts/player-record';
import type { StrikeContact } from './strike-world';

export type Tank = PlayerRecord | EnemyTankEntity;

/** A round that is stuck in its target until its fuse has burnt. */
export interface EmbeddedRound {
  /** Seconds left. */
  remaining: number;
  /** "pl" is the player's tank; any other word is the ground. */
  target: GameEntity | string;
  contact: StrikeContact;
  /** What the round rides on; nothing on the ground. */
  anchor?: Object3D;
  /** The contact point in the anchor's frame. */
  local?: Vector3;
  /** Normal and velocity at the contact. */
  normal: Vector3;
  velocity: Vector3;
  /** How the struck tank stood then. */
  orientation?: Quaternion;
}

/** What a steel round struck, as the physics step has noted it. */
interface TankImpact {
  target: Tank;
  point: Vector3;
  normal: Vector3;
  direction: Vector3;
}

/** One round in flight. */
export interface ShotRecord {
  readonly id: string;
  /** Position in m and velocity in m/s. */
  readonly p: Vector3;
  readonly v: Vector3;
  /** The velocity at its start. */
  readonly initial: Vector3;
  readonly m: Object3D;
  readonly owner: ShotOwner;
  /** Sinks with everything that it goes through or glances off. */
  dmg: number;
  /** Blast radius, m. */
  readonly R: number;
  /** Age in s. */
  t: number;
  /** Seconds until the next puff of the trail. */
  tr: number;
  /** Absent for shells of enemies and for bombs. */
  readonly ammo?: RoundSpec;
  /** Damage factor of the supply that the player had when it was fired. */
  boost?: number;
  /** The plane that dropped it. */
  originAircraft?: GameEntity;
  /** It flies wrapped in flames. */
  burns?: boolean;
  /** What the player is told has hit him, if that is no shell. */
  reason?: string;

  /** Steel rounds only. */
  body?: Body;
  detonation?: Vector3;
  tankImpact?: TankImpact;
  aircraftHit?: GameEntity;

  /** Charges of a cluster round only: which opening, and whether it is the one that flies on ahead. */
  clusterGroup?: number;
  central?: boolean;

  /** Ids of the part shapes, and the tanks and creatures, that it went through. */
  pierced?: Set<number>;
  hitEntities?: Set<object>;
  penetrations?: number;
  /** The chain that everything it pierces belongs to. */
  impactRoot?: number;
  /** Ricochets so far. */
  ric?: number;
  embedded?: EmbeddedRound;
}

/** What happened to rounds, for inspection. */
export interface ShotEvent {
  type: 'fuse' | 'pierce' | 'embedded';
  ammo?: string;
  position: Triple;
  /** Things pierced so far. */
  count?: number;
  target?: string;
  part?: number;
  damage?: number;
}

export interface ClusterOpening {
  id: number;
  position: Triple;
  reason: 'contact' | 'air';
  charges: number;
  /** s */
  age: number;
}
