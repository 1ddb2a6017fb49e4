import type { Body, Shape } from 'cannon-es';
import type { Mesh, Object3D, Vector3 } from 'three';
import type { Point3, Triple } from '../../math/vectors';
import type { EntityKind } from './entity-kinds';
import type { TankHitInput, TankHitResult } from './tank-hit';

/** The chain of impacts that a fragment or a heavy body belongs to. */
export interface ChainInfo {
  /** A chain's serial number; absent until the body's first hard collision. */
  root?: number;
  /** 0 for a first cause, one more for each link. */
  depth: number;
  /** The cause as the player may read it. */
  source: string;
}

/** One thing that an explosion may reach, and how its exposure is measured. */
export interface BlastTarget {
  /** The caller's handle: a structure part, an entity, a debris item or a body. */
  key: object;
  position: Point3;
  body?: Body;
  shape?: Shape;
  /** Half spread of the side rays, m. */
  extent?: number;
}

/** Exposure 0..1 by the key of each blast target. */
export type ExposureMap = ReadonlyMap<object, number>;

/** A blow to one part of a structure: by a fragment, by a piercing round or by the tracks. */
export interface PartImpact {
  shape: Shape;
  position: Triple | Point3;
  /** Unit vector from the striker into the target. */
  direction: Triple | Point3;
  /** J */
  energy: number;
  /** m/s */
  speed: number;
  /** Of the striker, kg. */
  mass?: number;
  /** The striker, unless it is a round or the tracks. */
  body?: Body;
  damage: number;
  root?: number;
  depth: number;
  source?: string;
}

/** A collision of a watched heavy body, turned into damage after the physics step. */
export interface ImpactRecord extends PartImpact {
  target: Body;
  position: Triple;
  direction: Triple;
  /** Impact mass of the watched body, kg. */
  mass: number;
  source: string;
  body: Body;
}

/** A part of a destructible structure as combat, tracks and reports see it. */
export interface HittablePart {
  id: number;
  m: Mesh;
  hp: number;
  tag?: string;
  shape?: Shape;
  crushable?: boolean;
}

/** What an entity tells of the first contact of a segment with it. */
export interface EntityContact {
  /** World point. */
  point: Vector3;
  /** 0..1 along the tested segment. */
  fraction: number;
  part?: HittablePart;
  /** World unit normal. */
  normal?: Vector3;
  mesh?: Mesh;
  triangle?: number;
  /** Of an instanced mesh. */
  instanceId?: number;
  /** A creature's weak spot was met. */
  weak?: boolean;
}

export interface ContactHit extends EntityContact {
  /** "g" is the ground, "pl" the player's tank. */
  hit: GameEntity | 'g' | 'pl';
  /** The round burst in the air beside a flying target. */
  proximity?: boolean;
}

/** The contact of a round or a beam, as it is handed to the target that was struck. */
export interface DirectContact extends Partial<EntityContact> {
  /** The round goes on behind the target. */
  penetration?: boolean;
}

/** Everything that rounds, explosions and impacts can meet. */
export interface GameEntity {
  alive: boolean;
  readonly pos: Vector3;
  /** Reach for explosions, m; also for rounds where there is no `contactRadius`. */
  radius: number;
  contactRadius?: number;
  /** Compact radius, m: air bursts, sight, standing in the way. */
  hitR: number;
  air?: boolean;
  rock?: boolean;
  /** False: rounds and blasts pass it by. */
  targetable?: boolean;
  readonly kind: EntityKind;
  name?: string;
  reward?: number;
  hp?: number;
  body?: Body;
  /** What it is drawn with: a group, or one mesh. */
  g?: Object3D;
  m?: Object3D;
  /** Small boxes that are drawn from near by only. */
  details?: { visible(on: boolean): void; showDownTo(breadth: number): void };
  /** A tree on its way down. */
  falling?: boolean;
  parts?: ReadonlyMap<number, HittablePart>;
  landmark?: boolean;
  /** Seconds that a destroyed thing goes on burning and stays stepped. */
  burnTime?: number;
  hitLabel?: string;
  surfaceKind?: string;
  /** What it is doing; of a vehicle, where it is on its circle, rad. */
  phase?: string | number;
  type?: string;
  weakHits?: number;
  edits?: number;

  segmentContact?(from: Vector3, to: Vector3, skipParts?: ReadonlySet<number>): EntityContact | undefined;
  /** The same for a round that flies as a body, where less of the entity is solid than is drawn. */
  solidContact?(a: Vector3, b: Vector3): EntityContact | undefined;
  /** Asked only where `segmentContact` is missing. */
  hitCheck?(point: Vector3): boolean;
  blast?(centre: Vector3, radius: number, damage: number, exposures?: ExposureMap): void;
  /** What a blast with this centre and radius (m) can harm; everything that can be hit where none is given. */
  blastTargets?(centre?: Point3, radius?: number): BlastTarget[];
  /** Creatures, plants and cells of the height-field worlds; no contact comes with a blast nearby. */
  hit?(damage: number, point: Vector3, contact?: DirectContact): unknown;
  /** Tanks only. */
  damage?(amount: number, hit?: TankHitInput): TankHitResult | undefined;
  /** Flying targets only: returns the hit points taken. */
  hitDamage?(amount: number): number;
  /** Structures only: returns the number of parts released. */
  impact?(blow: PartImpact): number;
  heat?(point: Vector3, seconds: number): void;
  /** Boulders: starts rolling. Nothing happens to what can't. */
  wakeStone?(): void;
  syncParts?(): void;
  setDetail?(near: boolean): void;
  terrainChanged?(): void;
  /** False when it is to be dropped from the step. */
  update?(dt: number): boolean | undefined;
  snapshot?(): unknown;
  state?(): unknown;
}

/** Something that is stepped but can't be hit. */
export interface Updatable {
  update(dt: number): boolean | undefined;
  alive?: boolean;
  burnTime?: number;
}
