/** For inspection: how the tank stands inside the devourer and on a carrier's deck. Gaps in m. */

import { Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { contactPointOn, pointVelocity } from '../../../../engine/library';
import { turned } from '../../../../math/attitude';
import { FORWARD, UP } from '../../../../math/axes';
import { copyPoint, toTriple } from '../../../../math/vectors';
import type { CellPlanet } from '../build-planet';
import { playerSoles } from './track-support';

/** Of each belt's sole, about so many points are listed. */
const LISTED_POINTS = 80;
/** The ray through the way out, m: to each side of the wall, and above the centre. */
const EXIT_RAY = { reach: 5, height: 2 };

const gapRange = (gaps: readonly number[]) => ({ minGap: Math.min(...gaps), maxGap: Math.max(...gaps) });

function playerPose({ physics }: CellPlanet) {
  const { quaternion } = physics.tank;
  return {
    playerPosition: toTriple(physics.rootPosition()),
    playerForward: toTriple(turned(FORWARD, quaternion, new Vector3())),
    playerUp: toTriple(turned(UP, quaternion, new Vector3())),
  };
}

function bodiesUnderWheels({ physics }: CellPlanet) {
  return physics.vehicle.wheelInfos.map(({ raycastResult }) => raycastResult.body);
}

function exitRay({ devourer, props }: CellPlanet) {
  const { centre, exit, radius } = devourer;
  const along = (distance: number) =>
    centre.position.clone().addScaledVector(exit.out, distance).addScaledVector(centre.normal, EXIT_RAY.height);
  const [from, to] = [along(radius - EXIT_RAY.reach), along(radius + EXIT_RAY.reach)];
  const hit = props.contact(from, to);
  return { from: toTriple(from), to: toTriple(to), hit: hit && { id: hit.colliderId, position: toTriple(hit.point) } };
}

export function devourerSupport(planet: CellPlanet) {
  const { physics, devourer, props } = planet;
  const { tank, world } = physics;
  const belts = playerSoles(planet).map((sole) =>
    sole.map((vertex) => ({ world: toTriple(vertex), gap: physics.groundDistance(vertex) })),
  );
  const chassisContacts = world.contacts.flatMap((contact) => {
    if (contact.bi !== tank && contact.bj !== tank) return [];
    const other = contact.bi === tank ? contact.bj : contact.bi;
    const point = toTriple(contactPointOn(tank, contact, new Vector3()));
    return [{ bodyId: other.id, colliderId: other.cellOrganelle?.id ?? null, point }];
  });
  return {
    tankBodyId: tank.id,
    chassisContacts,
    ...playerPose(planet),
    velocity: toTriple(tank.velocity),
    belts: belts.map((sole) => ({ ...gapRange(sole.map(({ gap }) => gap)), vertices: sole.length })),
    actualSolePoints: belts.flatMap((sole) =>
      sole.filter((_, index) => index % Math.max(1, Math.floor(sole.length / LISTED_POINTS)) === 0),
    ),
    wheels: bodiesUnderWheels(planet).map((body) => ({
      contact: body !== null,
      bodyId: body?.id ?? null,
      colliderId: body?.cellOrganelle?.id ?? null,
    })),
    wallBodies: devourer.colliders().flatMap(({ id }) => {
      const body = props.bodies.get(id);
      return body ? [{ bodyId: body.id, id, position: toTriple(body.position) }] : [];
    }),
    exitRay: exitRay(planet),
    dynamicBodies: world.bodies
      .filter((body) => body.mass > 0 && body !== tank)
      .map(({ id, mass, position, velocity }) => ({
        id,
        mass,
        position: toTriple(position),
        velocity: toTriple(velocity),
      })),
  };
}

/** Of that carrier, or else of the one that the tank rides. */
export function deckSupport(planet: CellPlanet, carrierId?: string) {
  const { traffic, physics } = planet;
  const carrier = traffic.carrier(carrierId) ?? traffic.ridden;
  if (!carrier) return null;
  const { id, body } = carrier;
  const belts = playerSoles(planet).map((sole) =>
    sole.map((vertex) => {
      const onDeck = body.pointToLocalFrame(copyPoint(vertex, new Vec3()));
      return { world: toTriple(vertex), deck: toTriple(onDeck), gap: onDeck.y };
    }),
  );
  return {
    id,
    bodyId: body.id,
    deck: carrier.deckState(),
    belts: belts.map((sole) => gapRange(sole.map(({ gap }) => gap))),
    actualSolePoints: belts.flat(),
    wheelBodyIds: bodiesUnderWheels(planet).map((under) => under?.id ?? null),
    relativeVelocity: toTriple(physics.tank.velocity.vsub(pointVelocity(body, physics.tank.position, new Vec3()))),
    ...playerPose(planet),
  };
}
