import { Vector3 } from 'three';
import type { CellPlanetProps, ColliderContact } from '../../surface/colliders/cell-planet-props';

/** What is met later on the way than this share lies against the target, and does not cover it. */
const AT_THE_TARGET = 0.97;

const start = new Vector3();

/** What stands between a burst and a place. The first `skip` metres are the burst's own. */
export function coverBetween(
  props: Pick<CellPlanetProps, 'contact'>,
  burst: Vector3,
  place: Vector3,
  skip: number,
): ColliderContact | null {
  if (start.subVectors(place, burst).length() <= skip) return null;
  const contact = props.contact(start.setLength(skip).add(burst), place);
  return contact && contact.fraction < AT_THE_TARGET ? contact : null;
}

/** A thing's own collider is no cover for it. */
export function isOwnCover({ colliderId, targetId, ownerId }: ColliderContact, id: string): boolean {
  return [colliderId, targetId, ownerId].includes(id);
}
