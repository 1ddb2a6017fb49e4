import type { Body } from 'cannon-es';
import type { Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';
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
  announce?(title: string, hint: string, tone?: EventTone): void;
  waterPulse?(point: Point3, radius?: number): void;
  torpedoes?: unknown[];
  wrecks?: unknown[];
}

/** The director as the runtime sees it. */
export interface SetPieces {
  preStep(dt: number): void;
  update(dt: number): void;
  wave(n: number): void;
  spawnSubmarine(): boolean;
  readonly pending: boolean;
  focus: string | null;
  pointOf(focus?: string | null): Vector3 | null;
  hud(): EventCard | null;
  markers(): ArcadeMarker[];
  state(): Record<string, unknown>;
  readonly counters: ArcadeCounters;
}
