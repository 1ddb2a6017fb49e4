import type { OrbitalElements, OrbitClass } from '../../../planet-trajectory';

/** A path that comes nearer to the base sphere ends on it, m. */
const MARGIN = 0.15;

export function classifyOrbit(
  { specificEnergy, radialSpeed, periapsis }: Pick<OrbitalElements, 'specificEnergy' | 'radialSpeed' | 'periapsis'>,
  radius: number,
): OrbitClass {
  const clearsGround = periapsis > radius + MARGIN;
  if (specificEnergy >= 0 && (radialSpeed >= 0 || clearsGround)) return 'escape';
  return clearsGround ? 'orbit' : 'impact';
}
