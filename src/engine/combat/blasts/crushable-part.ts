import type { Shape } from 'cannon-es';
import type { GameEntity, HittablePart } from '../../contracts/game-entity';

/** Small enough for a tank to flatten it. */
function isFlimsy({ hp, m }: HittablePart): boolean {
  const x = Math.abs(m.scale.x);
  const y = Math.abs(m.scale.y);
  const z = Math.abs(m.scale.z);
  return hp <= 35 && Math.min(x, y, z) <= 0.35 && Math.max(x, y, z) <= 12 && x * y * z <= 3;
}

/** The part behind a collision shape, when the tracks may crush it. */
export function crushablePart(entity: GameEntity | undefined, shape: Shape): HittablePart | undefined {
  if (!entity?.alive || !entity.parts || !entity.impact) return undefined;
  for (const part of entity.parts.values()) {
    if (part.shape !== shape) continue;
    const isPlant = entity.kind === 'nature-prop' || entity.kind === 'tree';
    const yields = (isPlant && part.crushable) || entity.kind === 'fence' || isFlimsy(part);
    return yields ? part : undefined;
  }
  return undefined;
}
