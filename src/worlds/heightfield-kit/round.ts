import type { Body } from 'cannon-es';
import type { Vector3 } from 'three';
import type { RoundSpec } from '../../catalogues/round-spec';
import type { ContactHit, DirectContact, GameEntity } from '../../engine/contracts/game-entity';
import type { BlastAmmo } from '../../engine/contracts/structure-context';
import type { TankHitResult } from '../../engine/contracts/tank-hit';
import type { RoundModel } from '../../models/rounds/round-model';

export type RoundOwner = 'player' | 'enemy';

/** One round in flight over a height field. */
export interface Round {
  readonly id: string;
  /** Position in m and velocity in m/s. */
  readonly p: Vector3;
  readonly v: Vector3;
  readonly m: RoundModel;
  /** Its own copy: the damage sinks with everything that it goes through or glances off. */
  readonly ammo: RoundSpec;
  readonly owner: RoundOwner;
  /** s */
  age: number;
  /** Ids of the part shapes, and the other targets, that it went through. */
  readonly skip: Set<number>;
  readonly hitEntities: Set<GameEntity>;
  penetrations: number;
  /** The run's statistics have counted it as a hit. */
  hitReported: boolean;

  /** Steel rounds only: the body, and the point of its first touch. */
  body?: Body;
  detonation?: Vector3;
  /** Rounds with a delayed fuse that are stuck: the seconds left, and in what. */
  fuse?: number;
  fuseContact?: ContactHit;
}

export interface ExplodingAmmo extends BlastAmmo {
  /** The tank's armour has answered this already. */
  ignorePlayerDamage?: boolean;
}

/** A world's own explosion. It applies at once, and so may be entered again while it runs. */
export type Explode = (
  point: Vector3,
  radius: number,
  damage: number,
  hit?: ContactHit['hit'],
  ammo?: ExplodingAmmo,
  contact?: DirectContact,
) => void;

/** Where the rounds of one world differ from those of another. */
export interface RoundRules {
  /** A round's id is this and a running number. */
  idPrefix: string;
  /** Rounds in flight. */
  most: number;
  /** s */
  lifetime: number;
  isOutside(position: Vector3): boolean;
  /** Whether the statistics count a round again for each further target that it meets. */
  countsEveryContact: boolean;
  /** Whether a piercing round goes through what it has met. */
  isPierced(target: GameEntity, contact: ContactHit): boolean;
  /** How far behind the point it goes on, m. */
  pierceClearance: number;
  /** At the last target that it can pierce it also explodes, instead of just ending there. */
  explodesWhenSpent: boolean;
  /** A delayed fuse's explosion counts as a direct hit on what the round is stuck in. */
  fuseHitsDirectly: boolean;
  /** Whether the hit report tells the player at once what his round did to this target. */
  isReported(target: GameEntity, round: Round): boolean;
  /** What a "contact" event calls the target. */
  nameOf(target: GameEntity): string;
  /** Where enemies shoot: what such a round does to the player's armour. */
  strikeTank?(round: Round, contact: ContactHit): TankHitResult | undefined;
}
