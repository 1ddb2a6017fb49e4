import type { Body } from 'cannon-es';
import type { Mesh, Object3D, Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';
import type { GameEntity } from './game-entity';
import type { ArcadeContext, ImpactSource } from './structure-context';

export interface ArcadeCounters {
  trains: number;
  rockfalls: number;
  submarines: number;
  disarmed: number;
  launches: number;
  interceptions: number;
  detonations: number;
  environmentKills: number;
  maxCombo: number;
}

export type EventTone = 'normal' | 'danger' | 'boss';

/** The card of the HUD's event panel. */
export interface EventCard {
  title: string;
  hint: string;
  tone: EventTone;
  position?: Point3;
  /** 0..1 each, while a submarine is pending. */
  hp?: number;
  launcher?: number;
  until?: number;
}

export interface ArcadeMarker {
  kind: string;
  color: string;
  position: Point3;
}

/** How trains, slides and submarines reach their director. Mind the order: name first, then points. */
export interface SetPieceHost {
  ctx: ArcadeContext;
  counters: ArcadeCounters;
  reward(name: string, points: number): void;
  trackImpact(body: Body, source: ImpactSource): void;
}

/** What submarines and their torpedoes need on top. */
export interface SubmarineHost extends SetPieceHost {
  announce(title: string, hint: string, tone?: EventTone): void;
  /** The danger that was announced is over. */
  callOff(): void;
  waterPulse(point: Point3, radius?: number): void;
  /** Those that still run or lie on the shore. */
  readonly torpedoes: TorpedoPiece[];
  /** Hulls that could not sink, oldest first. */
  readonly wrecks: SubmarinePiece[];
}

/** A car of the train; the second one carries the cargo. */
export interface TrainCarPiece extends GameEntity {
  readonly body: Body;
  readonly g: Object3D;
  readonly hull: Mesh;
  readonly train: TrainPiece;
  /** Destroyed, or driven off the map for good. A whole train that leaves comes back, so its cars are not gone. */
  readonly isGone: boolean;
}

export interface TrainPiece {
  readonly cars: readonly TrainCarPiece[];
  /** Target speed, m/s. */
  readonly rig: { speed: number };
}

export interface SubmarinePiece extends GameEntity {
  /** Sunk, or left as a floating wreck. */
  readonly disposed: boolean;
  readonly hatch: Object3D;
  /** Seconds until the launch. */
  readonly timer: { remaining: number };
}

export interface TorpedoPiece extends GameEntity {
  readonly g: Object3D;
  /** Seconds to the explosion, once it lies on the shore. */
  readonly fuse: number | null;
  /** s */
  readonly age: number;
}

/** What operations judge and diagnostics show. */
interface SetPiecesState {
  train: { motor: boolean; cars: readonly { alive: boolean; guided: boolean }[] } | null;
  submarine: { phase: string; remaining: number } | null;
  [detail: string]: unknown;
}

/** The director as the runtime sees it. */
export interface SetPieces {
  preStep(dt: number): void;
  update(dt: number): void;
  wave(n: number): void;
  spawnSubmarine(): boolean;
  readonly pending: boolean;
  readonly train: TrainPiece | null;
  /** The current or the last one. */
  readonly sub: SubmarinePiece | null;
  readonly torpedoes: readonly TorpedoPiece[];
  focus: string | null;
  pointOf(focus?: string | null): Vector3 | null;
  hud(): EventCard | null;
  markers(): ArcadeMarker[];
  state(): SetPiecesState;
  readonly counters: ArcadeCounters;
}
