import type { BattleRegistry, EnemyTankEntity } from '../../../contracts/battle-context';
import type { MoverVisitor } from '../../../rendering/drawn-movers';

/** What travels fast and steadily enough for the eye to follow it. */
const TRAVELLERS: ReadonlySet<string> = new Set(['enemy', 'train', 'coupler', 'traffic', 'bomber', 'satan']);

/** The flat map's things that are drawn between two steps. */
export function visitTravellers({ entities }: Pick<BattleRegistry, 'entities'>, visit: MoverVisitor): void {
  for (const entity of entities) {
    if (!TRAVELLERS.has(entity.kind)) continue;
    const node = entity.kind === 'enemy' ? (entity as EnemyTankEntity).t.g : entity.g;
    if (node) visit(node);
  }
}
