import type { TextStore } from './safe-storage';

export type JournalEntryType =
  | 'browser-error'
  | 'promise-error'
  | 'explosion-error'
  | 'destruction-error'
  | 'obstacle-error'
  | 'arcade-globe-combat'
  | 'cell-world-load-error'
  | 'cell-planet-load-error'
  | 'arcade-globe-load-error'
  | 'underworld-load-error'
  | 'apocalypse-load-error';

export interface RuntimeJournalEntry {
  /** Milliseconds since 1970. */
  time: number;
  type: string;
  message: string;
  stack: string;
  /** What the game was doing, and what the reporter added. */
  [detail: string]: unknown;
}

interface RuntimeJournalState {
  /** The page's build mark. */
  version: string | undefined;
  context: Record<string, unknown>;
  entries: RuntimeJournalEntry[];
}

/** The last failures of the game, kept on the device so that a player can copy them. It never throws. */
export interface RuntimeJournal {
  record(type: JournalEntryType, error: unknown, extra?: Record<string, unknown>): void;
  state(): RuntimeJournalState;
}

/** What the journal takes from the page. */
interface JournalPage {
  /** The window: source of "error" and "unhandledrejection". */
  events: EventTarget;
  version(): string | undefined;
  /** Wall clock in ms. */
  now(): number;
}

const KEY = 'tank_runtime_journal';
const KEPT_ENTRIES = 32;
const MESSAGE_LENGTH = 800;
const STACK_LENGTH = 2400;
const SAME_FAILURE_MS = 3000;

const isRecord = (value: unknown): value is RuntimeJournalEntry =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function textOf(value: unknown): string {
  try {
    return String(value);
  } catch {
    return '';
  }
}

export function createRuntimeJournal(
  storage: Pick<TextStore, 'read' | 'write'>,
  context: () => Record<string, unknown>,
  page: JournalPage,
): RuntimeJournal {
  let entries = storage.read<unknown[]>(KEY, []).filter(isRecord).slice(-KEPT_ENTRIES);

  const currentContext = (): Record<string, unknown> => {
    try {
      return context();
    } catch {
      return {};
    }
  };

  const record: RuntimeJournal['record'] = (type, error, extra = {}) => {
    const { message, stack } = (error ?? {}) as { message?: unknown; stack?: unknown };
    const text = textOf(message || error).slice(0, MESSAGE_LENGTH);
    const time = page.now();
    const last = entries.at(-1);
    if (last?.type === type && last.message === text && time - last.time < SAME_FAILURE_MS) return;
    const entry = { time, type, message: text, stack: textOf(stack ?? '').slice(0, STACK_LENGTH) };
    entries = [...entries, { ...entry, ...currentContext(), ...extra }].slice(-KEPT_ENTRIES);
    try {
      storage.write(KEY, entries);
    } catch {
      // A context that is no JSON: the entry stays in memory.
    }
  };

  page.events.addEventListener('error', (event) => {
    const { error, message } = event as ErrorEvent;
    record('browser-error', error ?? message);
  });
  page.events.addEventListener('unhandledrejection', (event) => {
    record('promise-error', (event as PromiseRejectionEvent).reason);
  });

  return {
    record,
    state: () => ({ version: page.version(), context: currentContext(), entries: entries.map((one) => ({ ...one })) }),
  };
}
