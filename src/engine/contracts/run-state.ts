/** Flags of the run: written by its lifecycle (and `paused` by a replay), read at use by everybody. */
export interface RunFlags {
  readonly started: boolean;
  readonly paused: boolean;
  readonly ended: boolean;
}

/** Score and statistics of the run. */
export interface RunScore {
  score: number;
  stats: { shots: number; hits: number; kills: number; started: number };
  /** Red screen flash 0..1. */
  damageFlash: number;
}

/** What the feed, the counters and the big text offer to whoever has something to tell. */
export interface Feed {
  /** Adds points; with a text also a line of the feed. */
  reward(points: number, text?: string): void;
  message(text: string): void;
  showBigText(text: string, seconds?: number): void;
}
