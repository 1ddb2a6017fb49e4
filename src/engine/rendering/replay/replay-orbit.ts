import type { PerspectiveCamera } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { HeightAt } from '../../contracts/ground-queries';

/** How far off the camera circles, unless the event asks for more, m. */
export const ORBIT_RADIUS = 38;
const RISE = 23;
/** Above the ground under the camera, and above the ground on the way to the event. */
const CLEARANCE = 7;
const SIGHT_CLEARANCE = 2;
/** The camera looks at this height over the event. */
const LOOK_RISE = 3;
const SAMPLES = 12;
const START_ANGLES = 16;

/** How high the camera must stand there to see the event over the ground between them. */
function clearHeight(focus: Point3, x: number, z: number, height: HeightAt): number {
  let y = Math.max(focus.y + RISE, height(x, z) + CLEARANCE);
  for (let sample = 1; sample < SAMPLES; sample++) {
    const share = sample / SAMPLES;
    const ground = height(focus.x + share * (x - focus.x), focus.z + share * (z - focus.z));
    y = Math.max(y, (ground + SIGHT_CLEARANCE - (focus.y + LOOK_RISE) * (1 - share)) / share);
  }
  return y;
}

/** Where the view is least blocked: the lowest place of sixteen on the circle. */
export function orbitStart(focus: Point3, radius: number, height: HeightAt): number {
  let best = 0;
  let lowest = Infinity;
  for (let step = 0; step < START_ANGLES; step++) {
    const angle = (step * 2 * Math.PI) / START_ANGLES;
    const y = clearHeight(focus, focus.x + radius * Math.sin(angle), focus.z + radius * Math.cos(angle), height);
    if (y >= lowest) continue;
    lowest = y;
    best = angle;
  }
  return best;
}

export function placeOnOrbit(
  camera: PerspectiveCamera,
  focus: Point3,
  { radius, angle }: { radius: number; angle: number },
  height: HeightAt,
): void {
  const x = focus.x + radius * Math.sin(angle);
  const z = focus.z + radius * Math.cos(angle);
  camera.position.set(x, clearHeight(focus, x, z, height), z);
  camera.lookAt(focus.x, focus.y + LOOK_RISE, focus.z);
  camera.fov = 55;
  camera.updateProjectionMatrix();
}
