import type { EntityKind } from '../../contracts/entity-kinds';
import type { GameEntity } from '../../contracts/game-entity';
import { YARD_RADIUS } from '../../structures/set-pieces/yard/yard-site';
import { ReservedGround } from './reserved-ground';
import type { WorldPlaces } from './world-places';

/** Targets so low that a bush or a crop could hide them, and the ground that stays open round each, m. */
const OPEN_ROUND: Partial<Record<EntityKind, number>> = {
  coop: 16,
  'domino-fence': 4,
  fuel: 6,
  generator: 6,
  'log-rack': 7,
  pocketfuel: 6,
  pocketgenerator: 6,
  rockfall: 10,
};

/** Where the player has something to do, and no field or thicket may be in his way. */
export function findClearings(
  { sites, yard, firstMinute }: WorldPlaces,
  entities: readonly GameEntity[],
): ReservedGround {
  const clearings = new ReservedGround();
  for (const site of sites) clearings.add(site);
  if (firstMinute) clearings.add(firstMinute);
  if (yard) clearings.add({ x: yard.x, z: yard.z, r: 1.3 * YARD_RADIUS });
  for (const { kind, pos } of entities) {
    const r = OPEN_ROUND[kind];
    if (r) clearings.add({ x: pos.x, z: pos.z, r });
  }
  return clearings;
}
