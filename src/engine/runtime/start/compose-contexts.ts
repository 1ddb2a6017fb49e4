import type { Vector3 } from 'three';
import { StructureContexts } from '../state/structure-contexts';
import type { FlatGame } from './flat-game';

/** How everything that will stand, drive and fly on the map reaches it. */
export function composeContexts(game: FlatGame): void {
  const { host, session, battle, terrain, kit, combat } = game;
  game.contexts = new StructureContexts({
    battle,
    terrain,
    forms: host.forms,
    meshKit: kit.meshKit,
    profile: session.contentProfile,
    lineOfSight: (from, to) => game.lineOfSight(from, to),
    fireDamage: combat.fireDamage,
    trafficMayShoot: () => session.mode === 'contracts' || game.waves.wave >= 2,
    trainNear: (point, distance) =>
      game.arcade.train?.cars.some((car) => car.alive && car.pos.distanceTo(point as Vector3) < distance) === true,
  });
}
