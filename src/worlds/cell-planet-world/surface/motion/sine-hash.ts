/** A number in 0..1 that depends on nothing but the three given. */
export function sineHash(a: number, b: number, c: number): number {
  const spread = Math.sin(0.0137 * a + 0.0179 * b + 0.0191 * c) * 43758.5453;
  return spread - Math.floor(spread);
}
