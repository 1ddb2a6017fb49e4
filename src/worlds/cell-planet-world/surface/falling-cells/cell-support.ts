/*
 * Measures how the drawn surface of a falling cell lies against whatever its physics body touches.
 * The lowest vertex is compared with the exact terrain, then the physics world's contacts go
 * through describeContact, which drops those of other bodies and the steep ones. For the rest the
 * gap between the two drawn surfaces is taken, and one small gap is enough for support. World
 * matrices must be current, so the cell places its parts before it calls supportState.
 */
import type { ContactEquation } from 'cannon-es';
import { Vector3 } from 'three';
import { contactPointOn } from '../../../../engine/library';
import { leastOf } from '../../../../math/lists';
import { toTriple } from '../../../../math/vectors';
import { isGroundBody } from '../../../planet-trajectory';
import type { FallingCell } from './falling-cell';

const MOST_CONTACTS = 8;
/** Cosine from the local up: a steeper contact carries nothing. */
const CARRIES = 0.35;
/** m: how far to each side of a contact the drawn surfaces are sought, and how near they count as touching. */
const PROBE = 2;
const TOUCHING = 0.35;

function describeContact(cell: FallingCell, contact: ContactEquation) {
  const { body, manager } = cell;
  const { bi, bj, ni } = contact;
  // An empty list makes the flatMap in supportState drop the contact.
  if (!body || (bi !== body && bj !== body)) return [];
  const other = bi === body ? bj : bi;
  // In cannon-es ni points from bi to bj, so it is turned round when the cell is bi; the normal
  // then leads from the other body into the cell.
  const normal = new Vector3().copy(ni).multiplyScalar(bi === body ? -1 : 1);
  const point = contactPointOn(body, contact, new Vector3());
  if (normal.dot(manager.up(point)) < CARRIES) return [];
  const from = point.clone().addScaledVector(normal, PROBE);
  const to = point.clone().addScaledVector(normal, -PROBE);
  const piece = manager.world.effects.items.find((item) => item.body === other);
  const own = cell.segmentContact(to, from)?.point;
  const below = piece?.segmentContact(from, to)?.point;
  const isGround = isGroundBody(other);
  let visibleGap: number | null = null;
  // Above zero the surfaces stand apart, below zero they overlap: 0.2 and -0.2 both count as
  // touching, 0.5 does not. Without a found surface the gap stays null and proves no support.
  if (own && isGround) visibleGap = manager.world.terrain.signedDistance(own);
  else if (own && below) visibleGap = own.clone().sub(below).dot(normal);
  return {
    otherId: other.id,
    kind: isGround ? 'terrain' : piece ? 'native-fragment' : 'body',
    point: toTriple(point),
    normal: toTriple(normal),
    cellSurface: own ? toTriple(own) : null,
    fragmentSurface: below ? toTriple(below) : null,
    visibleGap,
  };
}

/** For inspection: whether a fallen cell is seen to lie on what carries its body. */
export function supportState(cell: FallingCell) {
  const { terrain, physics } = cell.manager.world;
  const vertices = [...cell.parts.values()].flatMap((part) => part.vertices());
  const lowest = leastOf(vertices, (vertex) => terrain.signedDistance(vertex));
  const contacts = physics.world.contacts.flatMap((contact) => describeContact(cell, contact)).slice(0, MOST_CONTACTS);
  return {
    minGap: lowest ? terrain.signedDistance(lowest) : null,
    lowestPoint: lowest ? toTriple(lowest) : null,
    vertices: vertices.length,
    speed: cell.body?.velocity.length() ?? 0,
    contacts,
    actualSupport: contacts.some(({ visibleGap }) => visibleGap !== null && Math.abs(visibleGap) <= TOUCHING),
  };
}
