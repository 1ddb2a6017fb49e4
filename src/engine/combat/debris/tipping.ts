import { Quaternion, Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { DebrisItem } from '../../contracts/debris';

const SPEED = 4; // rad/s
/** Less than this nobody sees, rad. */
const FLAT = 0.01;

const up = new Vector3();
const side = new Vector3();
const lower = new Vector3();
const whole = new Quaternion();
const part = new Quaternion();

/**
 * Lets a piece that has landed on an edge or a corner fall over: a plate onto its face, a beam along the ground. Only
 * what stands nearly upright stays up. `ground` is the unit normal under it; true once the piece lies.
 */
export function tipOver({ m, size }: DebrisItem, ground: Point3, dt: number): boolean {
  up.set(ground.x, ground.y, ground.z);
  let strongest = 0;
  for (let axis = 0; axis < 3; axis++) {
    const upright = side.set(0, 0, 0).setComponent(axis, 1).applyQuaternion(m.quaternion).dot(up);
    const length = axis === 0 ? size.x : axis === 1 ? size.y : size.z;
    const pull = Math.abs(upright) / Math.max(0.01, Math.abs(length));
    if (pull <= strongest) continue;
    strongest = pull;
    lower.copy(side).multiplyScalar(Math.sign(upright));
  }
  const off = lower.angleTo(up);
  if (off < FLAT) return true;
  whole.setFromUnitVectors(lower, up);
  m.quaternion.premultiply(part.identity().slerp(whole, Math.min(1, (SPEED * dt) / off)));
  return SPEED * dt >= off;
}
