import type { Vector3 } from 'three';
import type { UnderworldContext } from '../../../engine/contracts/world-context';
import type { DestructibleStructure } from '../../../engine/library';
import { areCloserThan } from '../../../math/vectors';
import type { CaveCreature } from '../cave-life';

export const MOST_FIRES = 8;

/** Reach in m, and hit points for each tick of a fire. */
const CREATURES = { reach: 9, damage: 8 };
const PLAYER = { reach: 7, damage: 4 };
const STRUCTURES = { reach: 7, damage: 8 };

/** Down here a fire hurts everything near it. */
export function burnAround(
  fire: Vector3,
  ctx: Pick<UnderworldContext, 'player' | 'damage'>,
  creatures: readonly CaveCreature[],
  structures: readonly DestructibleStructure[],
): void {
  for (const creature of creatures) {
    if (creature.alive && areCloserThan(creature.pos, fire, CREATURES.reach)) creature.hit(CREATURES.damage, fire);
  }
  if (areCloserThan(ctx.player.pos, fire, PLAYER.reach)) ctx.damage(PLAYER.damage, 'ОГОНЬ', { source: 'environment' });
  for (const structure of structures) {
    if (!structure.alive || !areCloserThan(structure.pos, fire, structure.radius + STRUCTURES.reach)) continue;
    structure.blast(fire, STRUCTURES.reach, STRUCTURES.damage);
  }
}
