/** What the offline worker tells of itself. */
export interface OfflineStatus {
  type?: 'KORVANT_OFFLINE_STATUS';
  state: string;
  version?: string;
  completed?: number;
  total?: number;
  bytes?: number;
  totalBytes?: number;
  error?: string;
  repairable?: boolean;
  /** Added by the page to an error: an earlier build is ready all the same. */
  previousReady?: boolean;
}

/** The menu's line for a status; undefined for a state that is not shown. */
export function offlineStatusText({
  state,
  completed = 0,
  total = 0,
  previousReady,
}: OfflineStatus): string | undefined {
  switch (state) {
    case 'installing': {
      if (!(total > 0)) return 'СОХРАНЯЕМ ДЛЯ ОФЛАЙНА…';
      const percent = Math.min(100, Math.max(0, Math.floor((completed / total) * 100)));
      return `СОХРАНЯЕМ ДЛЯ ОФЛАЙНА · ${percent}%`;
    }
    case 'ready':
      return 'Можно играть без интернета';
    case 'update-ready':
      return 'НОВАЯ ВЕРСИЯ ГОТОВА';
    case 'error':
      return previousReady ? 'ОБНОВЛЕНИЕ НЕ СОХРАНЕНО / ПРЕЖНЯЯ ВЕРСИЯ ДОСТУПНА' : 'ОФЛАЙН НЕ СОХРАНЁН / ПРОВЕРЬ СЕТЬ';
    default:
      return undefined;
  }
}
