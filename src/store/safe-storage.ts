/** What every room needs of the store: texts, and records as JSON. */
export interface TextStore {
  getItem(key: string): string | undefined;
  setItem(key: string, value: unknown): void;
  read<T>(key: string, fallback: T): T;
  write(key: string, value: unknown): void;
}

export type DeviceStore = Pick<Storage, 'getItem' | 'setItem'>;

/**
 * The device's key-value store, which may be missing, full or forbidden: whatever it refuses is kept for the page's life.
 * Asking for the store can itself throw, so it comes as a function.
 */
export class SafeStorage implements TextStore {
  private readonly memory = new Map<string, string>();
  /** Keys whose last write the device refused; it may still hold an older value of theirs. */
  private readonly refused = new Set<string>();

  constructor(private readonly device: () => DeviceStore | undefined) {}

  getItem(key: string): string | undefined {
    if (this.refused.has(key)) return this.memory.get(key);
    try {
      return this.device()?.getItem(key) ?? this.memory.get(key);
    } catch {
      return this.memory.get(key);
    }
  }

  setItem(key: string, value: unknown): void {
    const text = String(value);
    this.memory.set(key, text);
    this.refused.add(key);
    try {
      const device = this.device();
      if (!device) return;
      device.setItem(key, text);
      this.refused.delete(key);
    } catch {
      // Stays in memory.
    }
  }

  /** A list is answered only by a list; damaged JSON yields the fallback. */
  read<T>(key: string, fallback: T): T {
    try {
      const value = JSON.parse(this.getItem(key) ?? 'null');
      if (Array.isArray(fallback)) return Array.isArray(value) ? (value as T) : fallback;
      return value ?? fallback;
    } catch {
      return fallback;
    }
  }

  write(key: string, value: unknown): void {
    this.setItem(key, JSON.stringify(value));
  }
}

/** A stored number; absent, empty and unreadable texts yield the fallback. */
export function storedNumber(text: string | undefined, fallback: number): number {
  const value = Number(text);
  return text?.trim() && Number.isFinite(value) ? value : fallback;
}
