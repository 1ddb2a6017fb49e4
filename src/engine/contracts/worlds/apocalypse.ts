import type { Object3D, Vector3 } from 'three';
import type { PointXZ } from '../../../math/vectors';
import type { GridRange, WorldSite } from '../flat-terrain';
import type { GameEntity } from '../game-entity';
import type { StructureContext } from '../structure-context';
import type { WorldSupplies } from '../world-supplies';

/** How a volcano changes the ground round its site. */
export interface VolcanoPlan {
  site: PointXZ;
  /** m */
  radius: number;
  outlets: readonly { readonly length: number }[];
  height(x: number, z: number, current: number): number;
  /** Its share of a place, 0..1. */
  mask(x: number, z: number): number;
}

export interface SculptedGround {
  /** Grid points that moved. */
  changed: number;
  /** First and last column, first and last row. */
  bounds: GridRange;
  /** Height of the ground at the site now. */
  center: number;
}

export interface StoryBoss {
  readonly alive: boolean;
  /** It cries, and its heart lies open. */
  readonly exposed: boolean;
  readonly heart: Object3D;
  readonly parts: ReadonlyMap<number, { readonly m: Object3D }>;
  readonly head: number;
}

/** How the apocalypse reaches the flat map. */
export interface ApocalypseContext extends StructureContext {
  supplies: WorldSupplies;
  seed: number;
  /** The site tells the globe where to dig; the flat map reads it from the plan. */
  sculptVolcano(plan: VolcanoPlan, site?: unknown): SculptedGround;
  fractureActor(actor: Object3D, options?: object): unknown;
  player(): Vector3;
  shake(amount: number): void;
  damagePlayer(amount: number, reason: string): void;
  roar(): void;
  fireball(from: Vector3, to: Vector3): void;
  erupt(point: Vector3): void;
}

export interface ApocalypsePlaces {
  summit: WorldSite;
  /** The radio telescope that stands there. */
  dish?: GameEntity;
}

/** Earthquake, volcano and boss: from the player's return on they are a part of the flat map. */
export interface Apocalypse {
  /** "defeated" ends the story. */
  readonly phase: string;
  /** Null until he has been born. */
  readonly boss: StoryBoss | null;
  update(dt: number): void;
  state(): object;
}

/** Fetches the apocalypse's script and its models, and sets it off. */
export type LoadApocalypse = (context: ApocalypseContext, places: ApocalypsePlaces) => Promise<Apocalypse>;
