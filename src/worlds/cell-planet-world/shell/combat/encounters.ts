import type { EncounterOptions } from '../../surface/encounters/encounter-options';
import type { CellPlanet } from '../cell-planet';

/** What ties waves of viruses and macrophages to this world. The frontier's own waves share it. */
export function encounterOptions(planet: CellPlanet): EncounterOptions {
  const { ctx, scene, terrain, radius, physics, player, props, effects, ecology } = planet;
  const tank = { position: physics.rootPosition(), velocity: physics.tank.velocity, alive: true };
  return {
    scene,
    terrain,
    radius,
    freezeDistant: planet.compact,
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
    event: (event) => planet.event(event),
    kill: () => ctx.kill(),
    fracture: (object, options) => effects.fracture(object, options),
  };
}
