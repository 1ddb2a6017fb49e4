/** The flatter of the two elevations that hit a point over flat ground, rad; null when it is out of reach. */
export function lowArcElevation(range: number, height: number, speed: number, gravity: number): number | null {
  const squared = speed ** 2;
  const root = squared ** 2 - gravity * (gravity * range ** 2 + 2 * height * squared);
  return root >= 0 ? Math.atan((squared - Math.sqrt(root)) / (gravity * range)) : null;
}
