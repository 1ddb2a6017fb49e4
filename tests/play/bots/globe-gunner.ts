import { Vector3 } from 'three';
import type { GlobeGame } from '../games/globe-game';
import type { Mark } from './flat-map/gunner';

type Globe = Pick<GlobeGame, 'game' | 'world'>;

/** Less charge throws a round higher: over a hill, a house or the horizon. */
const CHARGES = [1, 0.5, 0.25];
const TRIAL = { step: 0.1, steps: 80 };

/** Looks along the arc before he fires. True when the mark can be hit from here, loaded or not. */
export function shootOnGlobe(globe: Globe, { at, velocity, entity }: Mark): boolean {
  const { game, world } = globe;
  const { player, publicGame: keys } = game;
  for (const ammo of ['ap', 'lob'] as const) {
    keys.ammo(ammo);
    for (const charge of CHARGES) {
      keys.power(charge);
      const point = new Vector3().copy(at);
      const flight = point.distanceTo(player.pos) / world.launch().round.velocity;
      if (velocity) point.add(new Vector3().copy(velocity).multiplyScalar(flight));
      if (!world.globe.gunnery.solver.aimAt(point) || !reaches(globe, point, entity)) continue;
      keys.fire(false);
      return true;
    }
  }
  return false;
}

function reaches({ world, game }: Globe, point: Vector3, entity?: object): boolean {
  const { origin: place, velocity, round } = world.launch();
  const from = new Vector3();
  for (let step = 0; step < TRIAL.steps; step++) {
    from.copy(place);
    world.physics.advance(place, velocity, TRIAL.step);
    const met = world.combatRuntime.contact(from, place, { ignoreEntity: game.player });
    if (met) return (entity && met.hit === entity) || point.distanceTo(met.point) < 0.5 * round.radius;
    if (place.distanceTo(point) < 5) return true;
  }
  return false;
}
