import type { Body, ContactEquation } from 'cannon-es';
import type { Point3 } from '../../../math/vectors';

/** First touch of two bodies. The event and its contact are used again: whoever listens copies the numbers. */
export interface CollideEvent {
  /** The body that listens. */
  target: Body;
  /** The other one. */
  body: Body;
  contact: ContactEquation;
}

/** The point of contact on one of the two bodies. */
export function contactPointOn<T extends Point3>(body: Body, { bi, ri, rj }: ContactEquation, out: T): T {
  const offset = bi === body ? ri : rj;
  out.x = body.position.x + offset.x;
  out.y = body.position.y + offset.y;
  out.z = body.position.z + offset.z;
  return out;
}

/** The unit normal that points from the other body into this one. */
export function contactNormalInto<T extends Point3>(body: Body, { bi, ni }: ContactEquation, out: T): T {
  const sign = bi === body ? -1 : 1;
  out.x = ni.x * sign;
  out.y = ni.y * sign;
  out.z = ni.z * sign;
  return out;
}

/** The striker's own share of the closing speed: none for one that lay still when somebody ran into it. */
export function strikingSpeed(striker: Body, contact: ContactEquation): number {
  const closing = Math.abs(contact.getImpactVelocityAlongNormal());
  return Math.min(closing, Math.abs(striker.velocity.dot(contact.ni)));
}
