import { createInspection } from './inspection/inspection-object';
import { worldLoaders } from './runtime/layers/world-loaders';
import { browserHost, type PageSupplies } from './runtime/start/browser/browser-host';
import { fetchingFirst } from './runtime/start/browser/world-scripts';
import { startGame } from './runtime/start/start-engine';

/** Builds the game and leaves it running behind the menu; throws what stops it. */
export function startEngine(supplies: PageSupplies): void {
  startGame(browserHost(supplies), createInspection, fetchingFirst(worldLoaders, supplies.painted));
}
