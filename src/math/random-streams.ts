/** Returns the next value in [0, 1) at each call. */
export type RandomStream = () => number;

const WORD = 4294967296;

/** The stream of features that are keyed by a place or a seed of their own. */
export function lcgRandom(seed: number): RandomStream {
  let state = seed >>> 0;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / WORD;
  };
}

/** The stream of fractures at run time. */
export function xorshift32(seed: number): RandomStream {
  let state = seed >>> 0 || 1;
  return () => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (state >>> 0) / WORD;
  };
}

/** A stream that depends only on the map's seed, a place (to 1/32 m) and the feature's salt. */
export function positionRandom(seed: number, x: number, z: number, salt = 0): RandomStream {
  const east = Math.imul(Math.floor(x * 32 + 0.5), 73856093);
  const south = Math.imul(Math.floor(z * 32 + 0.5), 19349663);
  return lcgRandom(seed ^ east ^ south ^ salt);
}

/** The one gameplay stream: the same seed yields the same map, as long as nobody draws out of turn. */
export interface GameRandom {
  /** In [0, 1). */
  next(): number;
  range(from: number, to: number): number;
  /** A whole number, both ends included. */
  int(from: number, to: number): number;
  state(): number;
  /** How often the stream was drawn since it was seeded. */
  readonly draws: number;
}

export class GameplayRandom implements GameRandom {
  draws = 0;
  private word: number;

  constructor(seed: number) {
    this.word = seed >>> 0 || 1;
  }

  reseed(seed: number): void {
    this.word = seed >>> 0 || 1;
    this.draws = 0;
  }

  next(): number {
    this.draws++;
    this.word = (this.word + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(this.word ^ (this.word >>> 15), this.word | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / WORD;
  }

  range(from: number, to: number): number {
    return from + this.next() * (to - from);
  }

  int(from: number, to: number): number {
    return Math.floor(from + this.next() * (to - from + 1));
  }

  state(): number {
    return this.word;
  }
}
