import type { PlanetPhysics } from './planet-physics';

/** The physics of a world that is played: it has a tank for all its life. */
export type WithTank<Physics extends PlanetPhysics> = Physics & Required<Pick<PlanetPhysics, 'tank' | 'vehicle'>>;

export function withTank<Physics extends PlanetPhysics>(physics: Physics): WithTank<Physics> {
  if (!physics.tank || !physics.vehicle) throw new Error('This planet physics was built without a tank');
  return physics as WithTank<Physics>;
}
