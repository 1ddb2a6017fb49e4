/*
 * Stacks supports, beam and cargo in one turned frame about the given position. Beam and cargo are
 * loose fragments that nothing but contact holds up, so `release` only has to take a support away
 * and wake them. The returned `supports` list also records which ones still stand.
 */
import { type Body, ContactMaterial, Material } from 'cannon-es';
import type { Point3, Rotation } from '../../../math/vectors';
import type { BeamRig, PhysicsHost } from '../../contracts/physics-host';
import { standingAt } from '../local-up';
import { vec } from '../vectors';
import { remove } from './body-forces';
import { fragmentBody } from './loose-bodies';
import { block, compound } from './standing-bodies';

const ORIGIN: Point3 = { x: 0, y: 0, z: 0 };

/** The yard's balance: a beam with a cargo on two supports that can be taken away one by one. */
export function beamRig(host: PhysicsHost, position: Point3, yaw: number | Rotation = 0): BeamRig {
  const { world } = host;
  const quaternion = standingAt(host, position, yaw);
  const at = (x: number, y: number, z: number): Point3 => quaternion.vmult(vec({ x, y, z })).vadd(vec(position));

  const supports: (Body | undefined)[] = [-4, 4].map((x) => {
    const support = compound(host, at(x, 2, 0), quaternion);
    block(support, { x: 1.25, y: 4, z: 2.8 }, ORIGIN);
    support.blastTransmission = 0.35;
    return support;
  });

  const steel = new Material('yard-steel');
  // Counts only between beam and cargo, since no other body is given this material.
  world.addContactMaterial(new ContactMaterial(steel, steel, { friction: 0.2, restitution: 0.06 }));
  const load = (place: Point3, size: Point3, density: number, blastTransmission: number): Body => {
    const body = fragmentBody(host, { position: place, quaternion, userData: {} }, size, undefined, undefined, density);
    body.allowSleep = false;
    body.material = steel;
    body.blastTransmission = blastTransmission;
    return body;
  };
  // The beam's underside lies at 4.4 - 0.4 = 4.0 and its top at 4.8, just where the cargo begins:
  // 5.85 - 1.05. A change to one height must carry through the stack.
  const beam = load(at(0, 4.4, 0), { x: 11, y: 0.8, z: 2.8 }, 100, 0.25);
  const cargo = load(at(1.7, 5.85, 0), { x: 2.2, y: 2.1, z: 2.2 }, 180, 0.2);

  return {
    supports,
    beam,
    cargo,
    base: position.y,
    release(index) {
      // An emptied slot makes a second call for the same support harmless.
      const support = supports[index];
      if (!support) return;
      remove(host, support);
      supports[index] = undefined;
      beam.wakeUp();
      cargo.wakeUp();
    },
  };
}
