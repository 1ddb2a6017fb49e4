/** A figure beside the limit that it is to stay under. */
export interface Reading {
  what: string;
  figure: number;
  limit: number;
  unit: 'ms' | 'kB' | 'MB' | 'calls';
}

/** Something that the game promises of its speed or size. */
export interface Goal {
  name: string;
  /** A text in place of the readings says why there are none. */
  measure(): Promise<Reading[] | string>;
}
