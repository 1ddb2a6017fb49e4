import type { Body, ContactEquation } from 'cannon-es';

/** Takes spin from what rolls over soft ground, by the load on each of its contacts. Friction then slows its run. */
export function brakeRolling(contacts: readonly ContactEquation[], dt: number): void {
  for (let index = 0; index < contacts.length; index++) {
    const { bi, bj, enabled, multiplier } = contacts[index]!;
    if (!enabled || multiplier <= 0) continue;
    if (bi.rollingResistance) brake(bi, bi.rollingResistance * multiplier * dt);
    if (bj.rollingResistance) brake(bj, bj.rollingResistance * multiplier * dt);
  }
}

/** The impulse is that of a force at the body's edge, N·s. */
function brake({ boundingRadius, invInertia, angularVelocity }: Body, impulse: number): void {
  const spin = angularVelocity.length();
  const loss = impulse * boundingRadius * invInertia.x;
  angularVelocity.scale(spin > loss ? 1 - loss / spin : 0, angularVelocity);
}
