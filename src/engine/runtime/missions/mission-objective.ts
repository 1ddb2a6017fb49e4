import type { Point3, Triple } from '../../../math/vectors';

export type MissionScenario = 'cave-light' | 'cell-stranger';

export interface MissionTarget {
  position: Triple;
  label: string;
  id?: string | number;
}

/** What a further world asks of the player at this moment. */
export interface MissionObjective {
  scenario: MissionScenario;
  seed?: number;
  /** The map's profile; with the seed it keys the reward. */
  profile: string;
  /** The world's own name for the attempt, if it has one. */
  attemptId?: string;
  stage: string;
  title: string;
  hint: string;
  /** From 0; `steps` is their number. */
  index: number;
  steps: number;
  target?: MissionTarget;
  success: boolean;
  failed: boolean;
  position?: Triple;
  playerAlive?: boolean;
  hp?: number;
  progress: Record<string, unknown>;
}

/** The player's record, as far as missions read it. */
export interface MissionPlayer {
  readonly pos: Point3;
  readonly alive: boolean;
  readonly hp: number;
}

/** Where a thing lies as seen from another. */
export interface Bearing {
  /** m */
  distance?: number;
  direction?: {
    /** Degrees: 0 towards -z, growing clockwise seen from above. */
    bearing: number;
    compass: string;
    /** m; above 0 the target is higher. */
    verticalDelta: number;
  };
}

export const isFiniteNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** Three finite numbers, or nothing. */
export function toArray3(value: Readonly<Point3> | readonly number[] | null | undefined): Triple | undefined {
  if (!value) return undefined;
  const place: Triple = 'x' in value ? [value.x, value.y, value.z] : [value[0]!, value[1]!, value[2]!];
  return Number.isFinite(place[0] + place[1] + place[2]) ? place : undefined;
}

/** Infinite when either point is missing. */
export function distance3(a: Triple | undefined, b: Triple | undefined): number {
  return a && b ? Math.sqrt((a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2) : Infinity;
}

/** No target without a place. */
export function targetRecord(
  position: Readonly<Point3> | readonly number[] | null | undefined,
  label: string,
  id?: string | number,
): MissionTarget | undefined {
  const place = toArray3(position);
  return place && { position: place, label, id };
}

const compassPoints = ['С', 'СВ', 'В', 'ЮВ', 'Ю', 'ЮЗ', 'З', 'СЗ'] as const;

export function bearingTo(from: Triple | undefined, to: Triple | undefined): Bearing {
  if (!from || !to) return {};
  const bearing = ((Math.atan2(to[0] - from[0], from[2] - to[2]) * 180) / Math.PI + 360) % 360;
  const compass = compassPoints[Math.round(bearing / 45) % 8] ?? 'С';
  return { distance: distance3(from, to), direction: { bearing, compass, verticalDelta: to[1] - from[1] } };
}
