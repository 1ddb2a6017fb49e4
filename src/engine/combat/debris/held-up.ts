import { Vec3, type World } from 'cannon-es';
import { Vector3 } from 'three';
import type { Point3, Triple } from '../../../math/vectors';
import type { DebrisItem } from '../../contracts/debris';
import { extentAlong } from './drawn-fragment';

/** Where its weight may rest, in shares of its size: in the middle and near every end. */
const FEET: readonly Triple[] = [
  [0, 0, 0],
  [0.45, 0, 0],
  [-0.45, 0, 0],
  [0, 0.45, 0],
  [0, -0.45, 0],
  [0, 0, 0.45],
  [0, 0, -0.45],
];
/** Whatever is farther below it doesn't carry it, m. */
const GAP = 0.25;

const foot = new Vector3();
const from = new Vec3();
const to = new Vec3();

/** Whether something solid carries a drawn piece; `up` is the unit vector away from the pull of the place. */
export function isHeldUp(world: World, item: DebrisItem, up: Point3): boolean {
  const reach = extentAlong(item, up) + GAP;
  for (const [x, y, z] of FEET) {
    foot.set(x * item.size.x, y * item.size.y, z * item.size.z);
    foot.applyQuaternion(item.m.quaternion).add(item.m.position);
    from.set(foot.x, foot.y, foot.z);
    to.set(foot.x - up.x * reach, foot.y - up.y * reach, foot.z - up.z * reach);
    if (world.raycastAny(from, to)) return true;
  }
  return false;
}
