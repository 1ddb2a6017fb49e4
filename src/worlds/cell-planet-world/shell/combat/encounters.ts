import type { BarePlanet } from '../../surface/bare-planet';
import type { CellPlanetProps } from '../../surface/colliders/cell-planet-props';
import type { CellPlanetEcology } from '../../surface/encounters/cell-planet-ecology';
import type { EncounterOptions } from '../../surface/encounters/encounter-options';
import type { CellPlanetEffects } from '../../surface/fragments/cell-planet-effects';

interface EncounterWorld extends BarePlanet {
  readonly props: CellPlanetProps;
  readonly effects: CellPlanetEffects;
  readonly ecology: CellPlanetEcology;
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
