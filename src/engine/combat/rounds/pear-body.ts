import { type Body, Sphere, Vec3 } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { BodyKit } from '../../contracts/physics-host';
import { MarkedBody } from '../../physics/bodies/marked-body';

const NECK = new Vector3(0, 0, 1);
const SPIN = 3; // rad/s
const heading = new Vector3();
const turn = new Quaternion();

/** The steel pear: flies as a rigid body, its narrow end first. */
export function createPearBody(
  physics: Pick<BodyKit, 'world' | 'kinetics'>,
  position: Point3,
  velocity: Point3,
  { mass = 320, scale = 1 }: { mass?: number; scale?: number } = {},
): Body {
  const body = new MarkedBody({
    mass,
    linearDamping: 0,
    angularDamping: 0.06,
    sleepSpeedLimit: 0.35,
    sleepTimeLimit: 1.2,
  });
  body.addShape(new Sphere(0.64), new Vec3(0, 0, -0.25));
  body.addShape(new Sphere(0.3), new Vec3(0, 0, 0.55));

  heading.copy(velocity).normalize();
  turn.setFromUnitVectors(NECK, heading);
  body.position.set(position.x, position.y, position.z);
  body.quaternion.set(turn.x, turn.y, turn.z, turn.w);
  body.velocity.set(velocity.x, velocity.y, velocity.z);
  body.angularVelocity.set(SPIN * heading.x, SPIN * heading.y, SPIN * heading.z);
  body.updateInertiaWorld(true);
  body.impactScale = scale;
  body.blastTransmission = 0.3;
  physics.world.addBody(body);
  physics.kinetics.add(body);
  return body;
}
