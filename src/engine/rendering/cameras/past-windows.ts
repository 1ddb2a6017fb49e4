/** No window is so high that one line so far over its middle and another so far under it both pass through, m. */
const BESIDE = 1.4;

/**
 * The share of a camera's way before the first wall, from what is free along lines so many metres over it. The way itself
 * may lead through a window, and the camera would look at a room instead of the tank. What bars the lines both over and
 * under it is a wall: the camera may look over a car, and under a roof.
 */
export function freeOfWalls(freeAt: (height: number) => number): number {
  return Math.max(freeAt(BESIDE), freeAt(-BESIDE));
}
