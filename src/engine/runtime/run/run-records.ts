import type { MapId, OperationId, PlayMode } from '../../../catalogues/ids';
import {
  addRunRecord,
  bestScoreKey,
  bestTimeKey,
  RUNS_KEY,
  type RunRecord,
  readBestTime,
  readRunRecords,
} from '../../../store/run-records';
import { storedNumber, type TextStore } from '../../../store/safe-storage';
import type { RunScore } from '../../contracts/run-state';
import type { ArcadeCounters } from '../../contracts/set-pieces';

/** A run as it stands at its end. */
export interface FinishedRun {
  /** ms since 1970. */
  date: number;
  seed: number;
  mode: PlayMode;
  map: MapId;
  victory: boolean;
  reason: string;
  score: number;
  stats: Readonly<RunScore['stats']>;
  wave: number;
  arcade?: ArcadeCounters;
  /** In operations only; `time` in seconds. */
  operation?: { id: OperationId; time: number; isWorldMission: boolean };
}

function buildRunRecord(run: FinishedRun): RunRecord {
  const { operation, stats } = run;
  return {
    date: new Date(run.date).toISOString(),
    seed: run.seed,
    mode: run.mode,
    ...(operation && { operation: operation.id, time: operation.time }),
    score: Math.round(run.score),
    wave: run.wave,
    victory: run.victory,
    reason: run.reason,
    shots: stats.shots,
    hits: stats.hits,
    kills: stats.kills,
    arcade: { ...run.arcade },
  };
}

/** Keeps the run, the map's best score and, after a won operation, its best time. Returns the best score. */
export function recordRun(store: TextStore, run: FinishedRun): number {
  store.write(RUNS_KEY, addRunRecord(readRunRecords(store), buildRunRecord(run), run.map));
  const scoreKey = bestScoreKey(run.map);
  const best = Math.max(storedNumber(store.getItem(scoreKey), 0), Math.round(run.score));
  store.setItem(scoreKey, best);
  if (run.operation && run.victory) {
    const { id, time } = run.operation;
    store.setItem(bestTimeKey(id, run.map), Math.min(readBestTime(store, id, run.map) ?? time, time));
  }
  return best;
}

/** What the end screen tells beside the run itself. */
interface EndDetails {
  best: number;
  /** Wall time since the first start, s. */
  elapsed: number;
  tasksDone: number;
  tracksDamaged: boolean;
}

export function endScreen(run: FinishedRun, details: EndDetails) {
  const { victory, reason, operation, stats } = run;
  const score = Math.round(run.score);
  if (run.mode === 'tasks') {
    return {
      lines: [
        victory ? 'КОРВАНТ РАЗОБРАН' : 'ТАНК УНИЧТОЖЕН',
        `ЗАДАЧКИ: ${details.tasksDone}/3 · ВРЕМЯ: ${details.elapsed} с`,
        `ОЧКИ: ${score}`,
      ],
      button: 'ЕЩЁ ТРИ КАТАСТРОФЫ',
    };
  }
  if (operation) {
    const won = operation.isWorldMission ? 'ЗАДАНИЕ ВЫПОЛНЕНО' : 'ДАЧА СПАСЕНА';
    const lines = [
      victory ? won : 'ОПЕРАЦИЯ СОРВАНА',
      reason,
      `${score} ОЧКОВ · ${operation.time.toFixed(1)} с`,
      victory ? medal(stats.shots, details.tracksDamaged) : '',
    ];
    return { lines: lines.filter((line) => line !== ''), button: 'ПОВТОРИТЬ ОПЕРАЦИЮ' };
  }
  return {
    lines: [
      (victory ? 'ОПЕРАЦИЯ ЗАВЕРШЕНА' : 'ТАНК УНИЧТОЖЕН') + (reason ? ` · ${reason}` : ''),
      `ОЧКИ: ${score} · РЕКОРД: ${details.best}`,
      `ТАНКОВ: ${stats.kills} · ТОЧНОСТЬ: ${accuracy(stats)}% · ВРЕМЯ: ${details.elapsed} с`,
    ],
    button: 'НОВАЯ ОПЕРАЦИЯ',
  };
}

/** Whole per cent. A round of many pellets counts once as a shot and with every pellet as a hit. */
function accuracy({ shots, hits }: FinishedRun['stats']): number {
  return shots > 0 ? Math.min(100, Math.round((hits / shots) * 100)) : 0;
}

function medal(shots: number, tracksDamaged: boolean): string {
  if (shots <= 1) return 'ОДНИМ ПИСЬМОМ';
  return tracksDamaged ? 'ДОЕХАЛ НА ПОЛОВИНЕ' : 'ВНЕШТАТНЫЙ ДЕМОНТАЖНИК';
}
