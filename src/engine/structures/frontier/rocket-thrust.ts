import { Vector3 } from 'three';
import { groundOf } from '../../ground-frame/ground-of';
import { addScaled } from '../../physics/vectors';
import type { DestructibleStructure } from '../model/destructible-structure';

const thrust = new Vector3();

/** Pushes a rocket along its own axis in the next physics step, with so many times its weight at that place. */
export function applyThrust({ ctx, body, g }: DestructibleStructure, timesWeight: number): void {
  const weight = body.mass * groundOf(ctx).gravity(body.position, thrust).length();
  addScaled(body.force, thrust.set(0, weight * timesWeight, 0).applyQuaternion(g.quaternion));
}
