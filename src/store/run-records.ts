import type { MapId, OperationId, PlayMode } from '../catalogues/ids';
import { storedNumber, type TextStore } from './safe-storage';

/** One finished run, as the results list keeps it. */
export interface RunRecord {
  /** ISO 8601, UTC. */
  date: string;
  seed: number;
  mode: PlayMode;
  /** In operations only: which one, and the seconds that its clock ran. */
  operation?: OperationId;
  time?: number;
  score: number;
  /** 0 when no wave began. */
  wave: number;
  victory: boolean;
  reason: string;
  shots: number;
  hits: number;
  kills: number;
  /** Counters of the map's set pieces. */
  arcade: Record<string, number>;
  /** Added when the record joins the list. */
  world?: MapId;
}

export const RUNS_KEY = 'tank_runs';

const KEPT_RUNS = 20;

/** The stored runs, newest first, without those that can't be shown. */
export function readRunRecords(store: TextStore): RunRecord[] {
  return store.read<unknown[]>(RUNS_KEY, []).filter(isRunRecord);
}

function isRunRecord(entry: unknown): entry is RunRecord {
  if (typeof entry !== 'object' || entry === null) return false;
  const { date, seed, mode, score, wave, victory }: { [Field in keyof RunRecord]?: unknown } = entry;
  const isDated = typeof date === 'string' && !Number.isNaN(Date.parse(date));
  return (
    isDated && typeof mode === 'string' && typeof victory === 'boolean' && [seed, score, wave].every(Number.isFinite)
  );
}

/** A new list with the record in front. */
export function addRunRecord(list: readonly RunRecord[], record: RunRecord, world: MapId): RunRecord[] {
  return [{ ...record, world }, ...list].slice(0, KEPT_RUNS);
}

/** The flat maps share one best score. */
export function bestScoreKey(world: MapId): string {
  return world === 'arcade-globe' ? 'tank_korvant_best_arcade-globe' : 'tank_korvant_best';
}

export function bestTimeKey(operation: OperationId, world: MapId): string {
  return `tank_operation_best_${operation}_${world}`;
}

/** Seconds; undefined when none is stored, or nothing that could be a time. */
export function readBestTime(store: TextStore, operation: OperationId, world: MapId): number | undefined {
  const time = storedNumber(store.getItem(bestTimeKey(operation, world)), 0);
  return time > 0 ? time : undefined;
}
