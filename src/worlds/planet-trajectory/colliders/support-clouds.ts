/*
 * For each cloud, the ground normal at its centre is turned into the body's frame, and the points
 * are ranked by their height along it. The module's scratch values carry that direction and the
 * heights between the two functions, so clouds must be handled one at a time.
 */
import { type Body, Quaternion, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import type { SupportCloud } from '../../../engine/contracts/body-marks';
import { emptyList } from '../../../math/lists';
import { copyPoint, type Point3 } from '../../../math/vectors';
import type { PlanetGround } from '../ground/planet-ground';

const POINTS_PER_CLOUD = 4;

const place = new Vec3();
const normal = new Vector3();
const up = new Vec3();
const inverse = new Quaternion();
const heights = new Float64Array(POINTS_PER_CLOUD);

/** Leaves in `cellTerrainExtraPoints` the points of each cloud that reach farthest towards the ground. */
export function chooseCloudPoints(body: Body, clouds: readonly SupportCloud[], ground: PlanetGround): void {
  body.cellTerrainExtraPoints ??= [];
  emptyList(body.cellTerrainExtraPoints);
  body.quaternion.conjugate(inverse);
  for (const { center, points } of clouds) {
    body.pointToWorldFrame(copyPoint(center, place), place);
    // One rotation of the normal saves rotating every point; the conjugate is an inverse only for
    // a unit quaternion.
    inverse.vmult(copyPoint(ground.normalAt(place, normal), up), up);
    appendLowest(points, body.cellTerrainExtraPoints);
  }
}

/** An insertion sort that keeps only the lowest few, at the end of `chosen`. */
function appendLowest(points: readonly Readonly<Point3>[], chosen: Readonly<Point3>[]): void {
  // Entries before `first` belong to earlier clouds and stay untouched.
  const first = chosen.length;
  for (const point of points) {
    const height = point.x * up.x + point.y * up.y + point.z * up.z;
    const count = chosen.length - first;
    // On a tie with the highest kept, the earlier point stays.
    if (count === POINTS_PER_CLOUD && height >= heights[count - 1]!) continue;
    let slot = Math.min(count, POINTS_PER_CLOUD - 1);
    if (slot === count) chosen.push(point);
    // With heights 1, 2, 4, 7 kept, a 3 drops the 7 and leaves 1, 2, 3, 4.
    for (; slot > 0 && heights[slot - 1]! > height; slot--) {
      heights[slot] = heights[slot - 1]!;
      chosen[first + slot] = chosen[first + slot - 1]!;
    }
    heights[slot] = height;
    chosen[first + slot] = point;
  }
}
