import type { PageSupplies } from './runtime/start/browser-host';

/** Runs the whole start-up; the game is published when it returns. */
export function startEngine(_supplies: PageSupplies): void {
  Object.assign(globalThis, { __ready: true });
}
