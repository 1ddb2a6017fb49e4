import type { MapId, OperationId } from '../../../catalogues/ids';
import { bestScoreKey, readBestTime } from '../../../store/run-records';
import { storedNumber, type TextStore } from '../../../store/safe-storage';

/** The menu's line about the player's best: the operation's time where there is one, else the map's score. */
export function recordLine(storage: TextStore, map: MapId, operation?: OperationId): string {
  const time = operation && readBestTime(storage, operation, map);
  if (time) return `ЛУЧШЕЕ ВРЕМЯ: ${time.toFixed(1)} с`;
  return `РЕКОРД: ${storedNumber(storage.getItem(bestScoreKey(map)), 0)}`;
}
