import type { Vector3 } from 'three';
import type { RoundSpec } from '../../catalogues/round-spec';
import type { ContactHit, DirectContact, GameEntity } from '../../engine/contracts/game-entity';
import type { BlastAmmo } from '../../engine/contracts/structure-context';
import type { ShotRecord, StrikeRules } from '../../engine/library';

/** One round in flight over the height field of a further world. */
export interface Round extends ShotRecord {
  readonly ammo: RoundSpec;
  /** The run's statistics have counted it as a hit. */
  hitReported?: boolean;
}

/** A world's own explosion. It applies at once, and so may be entered again while it runs. */
export type Explode = (
  point: Vector3,
  radius: number,
  damage: number,
  hit?: ContactHit['hit'],
  ammo?: BlastAmmo,
  contact?: DirectContact,
) => void;

/** Where the rounds of one world differ from those of another. */
export interface RoundRules extends StrikeRules<Round> {
  /** A round's id is this and a running number. */
  idPrefix: string;
  /** Rounds in flight. */
  most: number;
  /** s */
  lifetime: number;
  isOutside(position: Vector3): boolean;
  /** Whether the statistics count a round again for each further target that it meets. */
  countsEveryContact: boolean;
  /** A delayed fuse's explosion counts as a direct hit on what the round is stuck in. */
  fuseHitsDirectly: boolean;
  /** What a "contact" event calls the target. */
  nameOf(target: GameEntity): string;
}
