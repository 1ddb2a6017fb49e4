import type { Object3D, Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import type { Point3 } from '../../../../math/vectors';
import type { FractureOptions } from '../fragments/fracture-options';
import type { WorldEvent } from '../world-event';
import type { PlanetBioActor } from './planet-bio-actor';
import type { WaveSpec } from './waves';

export interface EncounterPlayer {
  /** Of the tank's root. */
  readonly position: Readonly<Point3>;
  readonly velocity?: Readonly<Point3>;
  readonly alive: boolean;
}

/** Who holds the tank, or who has just let it go. */
export interface CaptureRecord {
  readonly active: boolean;
  readonly id: string | null;
  readonly target?: Vector3;
  readonly normal?: Vector3;
  readonly releasedId?: string;
  readonly reason?: string;
}

export interface EncounterOptions {
  scene: Object3D;
  terrain: SphericalSurface & { readonly compact: boolean };
  /** Arcs are measured at it; the terrain's where absent, m. */
  radius?: number;
  locations: { readonly waves: readonly WaveSpec[] };
  /** Asked a few times in a step; it may hand out the same record each time. */
  player(): EncounterPlayer;
  /** Far waves are neither stepped nor aged. */
  freezeDistant?: boolean;
  paused?(): boolean;
  /** Between two points of the ground; false when something is in the way. */
  canMove?(from: Vector3, to: Vector3, actor: PlanetBioActor): boolean;
  damagePlayer?(amount: number, label: string, hit: { source: 'environment'; hitId: string }): unknown;
  damageDna?(amount: number, poreId: string, sourceId: string): void;
  capture?(record: CaptureRecord): void;
  event?(event: WorldEvent): void;
  kill?(actor: PlanetBioActor): void;
  fracture?(object: Object3D, options: FractureOptions): unknown;
}
