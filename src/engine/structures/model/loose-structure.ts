import { Body, Quaternion, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import type { DestructibleStructure } from './destructible-structure';

const lift = new Vec3();
const attitude = new Quaternion();
const down = new Vector3();

/**
 * Turns the standing body of a structure into one that falls, floats or flies. Its centre of mass rises by the offset
 * (m, along the structure's own up axis), while the shapes stay where they are.
 */
export function looseBody(structure: DestructibleStructure, mass: number, offset = 0): void {
  const { body } = structure;
  const { physics } = structure.ctx;
  physics.regions.remove(body);
  if (body.world !== physics.world) physics.world.addBody(body);
  lift.set(0, offset, 0);
  body.quaternion.vmult(lift, lift);
  body.position.vadd(lift, body.position);
  for (const shapeOffset of body.shapeOffsets) shapeOffset.y -= offset;

  body.type = Body.DYNAMIC;
  body.mass = mass;
  body.allowSleep = false;
  body.updateBoundingRadius();
  // The engine takes the inertia from the bounds along the world's axes, so the body stands straight for a moment.
  attitude.copy(body.quaternion);
  body.quaternion.set(0, 0, 0, 1);
  body.updateMassProperties();
  body.quaternion.copy(attitude);
  body.updateInertiaWorld(true);
  body.aabbNeedsUpdate = true;
  body.wakeUp();
}

/** Draws a loose structure where its body is; the offset is the one it was loosed with. */
export function followBody(structure: DestructibleStructure, offset = 0): void {
  const { g, body } = structure;
  const { position, quaternion } = body;
  g.quaternion.set(quaternion.x, quaternion.y, quaternion.z, quaternion.w);
  down.set(0, -offset, 0).applyQuaternion(g.quaternion);
  g.position.set(position.x, position.y, position.z).add(down);
  structure.refreshPlace();
}
