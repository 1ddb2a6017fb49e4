// The compiler always inlines the very shortest functions, and `Math.` alone makes `clamp` too long for that. A call
// that is not inlined puts each of its numbers on the heap, and these are called thousands of times in a step.
const { max, min, sqrt } = Math;

export function clamp(value: number, low: number, high: number): number {
  return min(max(value, low), high);
}

export function lerp(from: number, to: number, share: number): number {
  return from + (to - from) * share;
}

/** The S-curve of 0..1; callers clamp first. */
export function smoothstep(t: number): number {
  return t * t * (3 - 2 * t);
}

/** The S-curve for any t: 0 up to t = 0, 1 from t = 1 on. */
export function smoothRamp(t: number): number {
  return smoothstep(clamp(t, 0, 1));
}

/** The turn from angle b to angle a, the short way round: −π..π. */
export function angleDifference(a: number, b: number): number {
  const turn = (a - b) % (2 * Math.PI);
  if (turn > Math.PI) return turn - 2 * Math.PI;
  if (turn < -Math.PI) return turn + 2 * Math.PI;
  return turn;
}

/** True `rate` times in each second of something's age, for whatever comes in beats. */
export function beats(age: number, dt: number, rate: number): boolean {
  return Math.floor(rate * age) !== Math.floor(rate * (age - dt));
}

/** For hot code: the built-in `hypot` is ten times slower and leaves its numbers on the heap. */
export function flatLength(x: number, z: number): number {
  return sqrt(x * x + z * z);
}

/** The S-curve from 0 at `from` to 1 at `to`. */
export function smoothBetween(from: number, to: number, value: number): number {
  return smoothRamp((value - from) / (to - from));
}

/** The share of the way that a value eased at this rate (1/s) goes in so many seconds. */
export function eased(rate: number, dt: number): number {
  return 1 - Math.exp(-rate * dt);
}

/** Whether a step or a damage counts: infinity and NaN do not. */
export function isPositive(amount: number): boolean {
  return Number.isFinite(amount) && amount > 0;
}
