import { type BufferGeometry, Vector3 } from 'three';

/** One of each opposite pair of the 26 directions to a cube's faces, edges and corners. */
const AXES = Array.from(
  { length: 13 },
  (_, at) => new Vector3((at % 3) - 1, (Math.floor(at / 3) % 3) - 1, Math.floor(at / 9) - 1),
);

/** The vertices that reach farthest in those directions: whichever way a piece lies, one of them is nearly lowest. */
export function extremeSupportPoints(geometry: BufferGeometry): Vector3[] {
  const places = geometry.getAttribute('position');
  const { array, count } = places;
  const found = new Set<number>();
  for (const { x, y, z } of count > 0 ? AXES : []) {
    let least = Infinity;
    let most = -Infinity;
    let lowest = 0;
    let highest = 0;
    for (let vertex = 0; vertex < count; vertex++) {
      const reach = x * array[3 * vertex]! + y * array[3 * vertex + 1]! + z * array[3 * vertex + 2]!;
      if (reach < least) {
        least = reach;
        lowest = vertex;
      }
      if (reach > most) {
        most = reach;
        highest = vertex;
      }
    }
    found.add(lowest).add(highest);
  }
  return [...found].map((vertex) => new Vector3().fromBufferAttribute(places, vertex));
}
