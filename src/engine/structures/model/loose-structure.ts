import { Body, Quaternion, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { DestructibleStructure } from './destructible-structure';

const lift = new Vec3();
const attitude = new Quaternion();
const back = new Vector3();
const above = new Vector3();

/**
 * Turns the standing body of a structure into one that rolls or falls and may come to rest. The centre of mass is a
 * point of the structure's frame; the shapes stay where they are.
 */
export function freeBody(structure: DestructibleStructure, mass: number, { x, y, z }: Point3): void {
  const { body } = structure;
  const { physics } = structure.ctx;
  physics.regions.remove(body);
  if (body.world !== physics.world) physics.world.addBody(body);
  lift.set(x, y, z);
  for (const shapeOffset of body.shapeOffsets) shapeOffset.vsub(lift, shapeOffset);
  body.quaternion.vmult(lift, lift);
  body.position.vadd(lift, body.position);

  body.type = Body.DYNAMIC;
  body.mass = mass;
  body.updateBoundingRadius();
  // cannon-es takes the inertia from the bounds along the world's axes, so the body stands straight for a moment.
  attitude.copy(body.quaternion);
  body.quaternion.set(0, 0, 0, 1);
  body.updateMassProperties();
  body.quaternion.copy(attitude);
  body.updateInertiaWorld(true);
  body.aabbNeedsUpdate = true;
  body.wakeUp();
}

/** For what floats, flies or topples and never sleeps: its centre of mass lies on its own up axis, m. */
export function freeAwakeBody(structure: DestructibleStructure, mass: number, offset = 0): void {
  structure.body.allowSleep = false;
  freeBody(structure, mass, above.set(0, offset, 0));
}

/** Draws a structure where its body is, whose centre is that point of the structure's frame. */
export function followFreeBody(structure: DestructibleStructure, centre: Point3): void {
  const { g, body } = structure;
  const { position, quaternion } = body;
  g.quaternion.set(quaternion.x, quaternion.y, quaternion.z, quaternion.w);
  back.set(-centre.x, -centre.y, -centre.z).applyQuaternion(g.quaternion);
  g.position.set(position.x, position.y, position.z).add(back);
  structure.refreshPlace();
}

/** Draws a loose structure where its body is; the offset is the one it was loosed with. */
export function followBody(structure: DestructibleStructure, offset = 0): void {
  followFreeBody(structure, above.set(0, offset, 0));
}
