import type { Body } from 'cannon-es';
import type { Object3D, Vector3 } from 'three';
import type { RoundSpec } from '../../../catalogues/round-spec';
import type { ShotOwner } from '../../../engine/contracts/battle-context';
import type { DebrisItem } from '../../../engine/contracts/debris';
import type { ChainInfo, EntityContact, GameEntity, ImpactRecord } from '../../../engine/contracts/game-entity';
import type { Sounds } from '../../../engine/contracts/sounds';
import type { BlastAmmo } from '../../../engine/contracts/structure-context';
import type { TankHitInput, TankHitResult } from '../../../engine/contracts/tank-hit';
import type { ActorFractureOptions, LaserPulse } from '../../../engine/library';
import type { Point3, Rotation, Triple } from '../../../math/vectors';

export interface SegmentOptions {
  ignoreEntity?: object | null;
  /** False: the ground is not tested. */
  terrain?: boolean;
  /** No ground, and only what a camera can't see through. */
  camera?: boolean;
}

export interface ContactOptions extends SegmentOptions {
  /** Ids of part shapes, and tanks, that a round has gone through already. */
  skipParts?: ReadonlySet<number>;
  piercedTanks?: ReadonlySet<object>;
  /** It flies as a body, and so through the crowns of trees. */
  kinetic?: boolean;
}

export interface GlobeContact extends EntityContact {
  /** "pl" is the player's tank. */
  hit: GameEntity | 'ground' | 'pl';
  entity?: GameEntity;
  normal: Vector3;
  /** The round bursts in the air beside a flying target. */
  proximity?: boolean;
}

/** Who wants to stand somewhere; without a body it is a tank of the usual size. */
export interface Occupant {
  readonly body?: Body;
  readonly direction?: Vector3;
}

export interface BlastOptions {
  radius?: number;
  damage?: number;
  power?: number;
  ammo?: BlastAmmo;
}

export type GlobeExplode = (
  position: Point3 | Triple,
  radius?: number | BlastOptions,
  damage?: number,
  power?: number,
  ammo?: BlastAmmo,
) => boolean;

/** A round to be launched. Without ammunition it flies as the armour-piercing one, with its own damage and radius. */
export interface ShotSpec {
  position: Point3;
  velocity: Point3;
  /** An enemy's when absent. */
  owner?: ShotOwner;
  ammo?: string | RoundSpec;
  damage?: number;
  /** Of the blast, m. */
  radius?: number;
  /** Factor on the damage of a cluster's charges. */
  boost?: number;
  mesh?: Object3D;
  skin?: string;
  /** The shooter: the round never meets it. */
  ignoreEntity?: object | null;
  /** It flies wrapped in flames. */
  burns?: boolean;
  /** How near to the ground it counts as a touch, m. */
  contactRadius?: number;
}

export interface SmokeRecord {
  point: Vector3;
  fire?: boolean;
  size?: number;
  color?: number;
}

/** How all that stands, drives and flies on the globe reaches the battle. Each function is bound: spread the record. */
export interface WorldCombatCallbacks {
  targets(): readonly GameEntity[];
  contact(from: Vector3, to: Vector3, options?: ContactOptions): GlobeContact | null;
  explode: GlobeExplode;
  /** A spin that is a number is the width of the range about each axis, rad/s. */
  detach(mesh: Object3D, velocity?: Point3, spin?: number | Point3, chain?: ChainInfo): DebrisItem;
  sight(from: Vector3, to: Vector3, ignore?: object | null): boolean;
  canOccupy(point: Vector3, entity?: Occupant | null): boolean;
  /** For a hull whose middle and attitude are known. */
  isHullClear(centre: Vector3, attitude: Rotation, own?: Body): boolean;
  fireNuclearPulse(pulse: LaserPulse): boolean;
  damagePlayer(amount: number, reason: string, hit?: TankHitInput): TankHitResult | undefined;
  /** One step of an open fire. */
  fire(point: Point3, dt: number, age: number, scale?: number): void;
  /** Leaves such a fire there for twenty seconds. */
  burn(point: Point3): void;
  /** Leaves harmless flames on the ground there, under a column of smoke. */
  smoulder(point: Point3): void;
  /** For the chain tracker's records only. */
  impact(record: ImpactRecord): boolean | number;
  /** Null while too much is in the air. */
  projectile(spec: ShotSpec): object | null;
  fireball(from: Vector3, to: Vector3, shooter: GameEntity): void;
  fractureActor(actor: Object3D, options?: Partial<ActorFractureOptions>): object;
  erupt(point: Vector3): void;
  roar(): void;
  ring(position: Point3, radius?: number, seconds?: number, colour?: number): void;
  sound: Sounds['tone'];
  shoot(from: Vector3, to: Vector3, damage?: number, shooter?: GameEntity | null): void;
  combatFx(record: SmokeRecord): void;
  enemyKilled(): void;
  steam(position: Point3): void;
  flare(position: Point3, dt: number, clock: number): void;
  smoke(position: Point3, size?: number): void;
}
