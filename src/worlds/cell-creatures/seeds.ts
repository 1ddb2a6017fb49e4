import { lcgRandom, type RandomStream } from '../../math/random-streams';

/** The stream of one placement pass or one mote; never shared, so the same seed gives the same art. */
export function cellRandom(seed: number): RandomStream {
  return lcgRandom(seed >>> 0 || 1);
}

/** Three integers mixed into one unsigned seed. */
export function cellSeedHash(a: number, b: number, c = 0): number {
  return (Math.imul(a + 127, 73856093) ^ Math.imul(b + 311, 19349663) ^ Math.imul(c + 31, 83492791)) >>> 0;
}
