import { createInspection } from './inspection/inspection-object';
import { browserHost, type PageSupplies } from './runtime/start/browser/browser-host';
import { startGame } from './runtime/start/start-engine';

/** Builds the game and leaves it running behind the menu; throws what stops it. */
export function startEngine(supplies: PageSupplies): void {
  startGame(browserHost(supplies), createInspection);
}
