import type { ReplayState } from './korvant-game';
import type { AirliftControl, LayerName } from './sub-world';
import type { LowerLayer } from './worlds/lower-layer';

/** A replay of the last seconds. */
export interface WorldReplay {
  /** It plays now. */
  readonly active: boolean;
  /** There is something to show. */
  readonly available: boolean;
  open(): boolean;
  close(): void;
  /** 0..1 of the clip. */
  seek(fraction: number): void;
  state(): ReplayState;
}

/** What the HUD's menu of places and set pieces can call up. */
export interface EventMenu {
  actionAvailable(event: string): boolean;
  action(event: string, label: string): unknown;
}

/**
 * What one party at a time does, in whatever world it is: it registers here, and the engine asks the slot instead of
 * the world. An empty slot means the flat map's own.
 */
export interface Slots {
  /** The helicopter that has the tank, or had it last. */
  carrier?: AirliftControl;
  /** Counts the waves of the run. */
  waves?: { readonly wave: number };
  /** Goes on watching a story that leads out of its world. */
  story?: { observeStory(dt: number, layer: LayerName, lower?: LowerLayer): void };
  /** These belong to the world that the player is in, and are given up when it is left. */
  replay?: WorldReplay;
  events?: EventMenu;
  /** Keys that mean something only there, by their codes. */
  keys?: Readonly<Record<string, () => void>>;
}
