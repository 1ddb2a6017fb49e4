import type { Body } from 'cannon-es';
import { toTriple } from '../../../../math/vectors';
import type { CellProp } from '../../surface/props/cell-prop';
import type { CellPlanet } from '../build-planet';
import { REPORTED_BLASTS } from './planet-state';

function targetIdOf({ cellOrganelle, cellFallingCell, cellTraffic }: Body): string | null {
  return cellOrganelle?.targetId ?? cellFallingCell ?? cellTraffic?.id ?? null;
}

function describeProp({ id, kind, alive, radius, entry }: CellProp) {
  const size = { radius: entry.radius ?? radius, height: entry.height ?? 0 };
  return { id, kind, position: toTriple(entry.position), ...size, alive, moving: entry.moving === true };
}

/** What is broken, what flies, and what touches what, as plain data. */
export function destructionState(planet: CellPlanet, options: { registry?: boolean; support?: boolean }) {
  const { physics, effects, interactables } = planet;
  const { contacts, bodies } = physics.world;
  return {
    tankBodyId: physics.tank.id,
    sky: planet.sky.state(),
    laser: planet.laser.state(),
    neurons: planet.neurons.state(),
    interactables: interactables.state(),
    ...(options.registry && { registry: [...interactables.registry.values()].map(describeProp) }),
    fallingCells: planet.fallingCells.state(options),
    effects: effects.state(),
    blasts: planet.blasts.blastEvents.slice(-REPORTED_BLASTS),
    contacts: contacts.map((contact) => ({
      bodyA: contact.bi.id,
      bodyB: contact.bj.id,
      idA: targetIdOf(contact.bi),
      idB: targetIdOf(contact.bj),
      point: toTriple(contact.bi.position.vadd(contact.ri)),
      speed: Math.abs(contact.getImpactVelocityAlongNormal()),
    })),
    bodies: bodies
      .filter(({ mass }) => mass > 0)
      .map((body) => ({
        id: body.id,
        mass: body.mass,
        position: toTriple(body.position),
        velocity: toTriple(body.velocity),
        fallingCell: body.cellFallingCell ?? null,
        nativePiece: effects.items.find((piece) => piece.body === body)?.id ?? null,
      })),
  };
}
