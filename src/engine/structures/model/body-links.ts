import type { GameEntity } from '../../contracts/game-entity';

/** Lets whoever meets the body find its owner. A submarine's hatch answers for the whole boat. */
export function linkBody(entity: GameEntity & { sub?: GameEntity }): void {
  if (entity.body) entity.body.gameEntity = entity.kind === 'launcher' ? (entity.sub ?? entity) : entity;
}
