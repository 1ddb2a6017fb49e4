import type { Object3D } from 'three';
import type { CellPlanetContext } from '../../../../engine/contracts/world-context';
import type { PlanetPhysics, PlanetTerrain, WithTank } from '../../../planet-trajectory';
import type { CellPlanetProps } from '../../surface/colliders/cell-planet-props';
import type { CellPlanetEcology } from '../../surface/encounters/cell-planet-ecology';
import type { EncounterOptions } from '../../surface/encounters/encounter-options';
import type { CellPlanetEffects } from '../../surface/fragments/cell-planet-effects';
import type { WorldEvent } from '../../surface/world-event';

interface EncounterWorld {
  readonly ctx: Pick<CellPlanetContext, 'paused' | 'damage' | 'kill'>;
  readonly scene: Object3D;
  readonly terrain: PlanetTerrain;
  readonly physics: WithTank<PlanetPhysics>;
  readonly player: { readonly alive: boolean };
  readonly props: CellPlanetProps;
  readonly effects: CellPlanetEffects;
  readonly ecology: CellPlanetEcology;
  event(event: WorldEvent): void;
}

/** What ties waves of viruses and macrophages to this world. The frontier's own waves share it. */
export function encounterOptions(world: EncounterWorld): EncounterOptions {
  const { ctx, scene, terrain, physics, player, props, effects, ecology } = world;
  const tank = { position: physics.rootPosition(), velocity: physics.tank.velocity, alive: true };
  return {
    scene,
    terrain,
    radius: terrain.radius,
    freezeDistant: terrain.compact,
    locations: ecology.layout,
    player() {
      physics.rootPosition(tank.position);
      tank.alive = player.alive;
      return tank;
    },
    paused: () => ctx.paused(),
    canMove: (from, to, actor) => props.canMove(from, to, actor),
    damagePlayer: (amount, reason, hit) => ctx.damage(amount, reason, hit),
    damageDna: (amount, poreId, sourceId) => ecology.damageDna(amount, poreId, sourceId),
    capture: (record) => ecology.capture(record),
    event: (event) => world.event(event),
    kill: () => ctx.kill(),
    fracture: (object, options) => effects.fracture(object, options),
  };
}
