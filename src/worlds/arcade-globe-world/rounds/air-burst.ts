/*
 * Works out where a round's straight path first comes close enough to an aircraft to burst, and
 * swaps that contact in when it is earlier than the one already found. The index offers the
 * entities along the path, the ball test gives the entry point for each, and a second contact
 * query looks for cover.
 */
import { Vector3 } from 'three';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import { CONTACT_MARGIN } from '../../../engine/library';
import { segmentWithinRadius } from '../../../math/segments';
import type { GlobeContact } from '../battle/combat-callbacks';
import type { GlobeCombatRuntime } from '../battle/combat-runtime';
import { isTarget } from '../battle/target-index';

const way = new Vector3();
const offset = new Vector3();

/** Where a segment enters a ball; its start, if that lies inside. */
export function segmentSphereHit(from: Vector3, to: Vector3, centre: Vector3, radius: number) {
  // With `squared`, `along` and `outside` the entry is the smaller root of a quadratic. From x =
  // -10 to x = 10 at a ball of radius 2 round the origin: 400, -200 and 96 give (200 - 40) / 400 =
  // 0.4, so x = -2.
  const squared = way.subVectors(to, from).lengthSq();
  if (squared < 1e-12) return null;
  const along = offset.subVectors(from, centre).dot(way);
  const outside = offset.lengthSq() - radius * radius;
  const fraction = outside <= 0 ? 0 : (-along - Math.sqrt(along * along - squared * outside)) / squared;
  // A path that misses the ball takes the root of a negative number; the NaN fails both
  // comparisons, so the negated test turns it away too.
  if (!(fraction >= 0 && fraction <= 1)) return null;
  const point = from.clone().addScaledVector(way, fraction);
  // At the exact centre no outward direction exists, so the normal faces back along the path.
  const normal = point.equals(centre) ? way.clone().negate() : point.clone().sub(centre);
  return { fraction, point, normal: normal.normalize(), proximity: true };
}

/** A big round bursts beside an aircraft, if that comes before `met` and nothing stands between the two. */
export function airBurst(
  { index, contact }: Pick<GlobeCombatRuntime, 'index' | 'contact'>,
  from: Vector3,
  to: Vector3,
  met: GlobeContact | null,
  ignored?: object | null,
): GlobeContact | null {
  // Copied: the test for cover asks the index again.
  let near: GameEntity[] | undefined;
  for (const entity of index.along(from, to)) {
    if (!entity.air || !isTarget(entity) || entity === ignored) continue;
    if (segmentWithinRadius(from, to, entity.pos, entity.hitR + CONTACT_MARGIN)) near = [...(near ?? []), entity];
  }
  if (!near) return met;
  let best = met;
  for (const aircraft of near) {
    const entry = segmentSphereHit(from, to, aircraft.pos, aircraft.hitR + CONTACT_MARGIN);
    // Fractions end at 1, so 2 stands for "nothing met yet" and lets the first entry through.
    if (!entry || entry.fraction >= (best?.fraction ?? 2)) continue;
    const cover = contact(entry.point, aircraft.pos, { ignoreEntity: aircraft });
    // Cover must lie short of the aircraft's centre; a contact at the very end of the segment does
    // not count.
    if ((cover?.fraction ?? 1) >= 1 - 1e-6) best = { ...entry, hit: aircraft, entity: aircraft };
  }
  return best;
}
