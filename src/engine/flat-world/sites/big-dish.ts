import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { buildDishParts, type DishParts } from '../../structures/frontier/dish-parts';
import { DestructibleStructure } from '../../structures/model/destructible-structure';

const SMALL_SIZE = 10; // m
const SIZE = 24;

/** The radar that is seen from everywhere; the classic map has a small one. */
export function buildDish(ctx: StructureContext, site: FlatPose, small = false): DestructibleStructure & DishParts {
  const { x, y, z, yaw } = site;
  const options = { x, y, z, yaw, kind: 'big-radar', name: 'ТАРЕЛКА БЕЗ ЭФИРА', reward: 650 } as const;
  const dish = new DestructibleStructure(ctx, options);
  const parts = buildDishParts(dish, small ? SMALL_SIZE : SIZE);
  dish.landmark = true;
  return Object.assign(dish.batch(), parts);
}
