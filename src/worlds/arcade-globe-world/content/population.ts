import type { Vector3 } from 'three';
import type { EntityKind } from '../../../engine/contracts/entity-kinds';
import type { GameEntity, Updatable } from '../../../engine/contracts/game-entity';
import { linkBody } from '../../../engine/library';
import { isTarget } from '../battle/target-index';
import type { GlobeSurface } from '../ground/globe-surface';

/** The director of the set pieces steps these. */
const DIRECTED: ReadonlySet<EntityKind> = new Set(['train', 'coupler', 'submarine', 'launcher', 'torpedo']);
/** The ground that a thing takes up, m; anything else by its size. */
const ROOM: Partial<Record<EntityKind, number>> = { house: 8.5, tree: 2.5, 'nature-prop': 2.5 };
const MOST_ROOM = 12;

export function isUpdatable(thing: object): thing is Updatable {
  return 'update' in thing && typeof thing.update === 'function';
}

export function isStepped(thing: Updatable & { updateAfterDestroyed?: boolean }): boolean {
  return thing.alive !== false || !!thing.burnTime || thing.updateAfterDestroyed === true;
}

/** Everything on the globe that can be met, in the order of its coming. Nothing leaves: others keep places in the list. */
export class Population {
  readonly entities: GameEntity[] = [];
  private readonly known = new Set<GameEntity>();
  private readonly updaters: Updatable[] = [];
  private readonly standing: GameEntity[] = [];

  constructor(private readonly surface: GlobeSurface) {}

  /** For what somebody else steps. */
  add(entity: GameEntity): boolean {
    if (this.known.has(entity)) return false;
    this.known.add(entity);
    this.entities.push(entity);
    linkBody(entity);
    return true;
  }

  register(entity: GameEntity): void {
    if (this.add(entity) && isUpdatable(entity) && !DIRECTED.has(entity.kind)) this.updaters.push(entity);
  }

  update(dt: number): void {
    for (const updater of this.updaters) if (isStepped(updater)) updater.update(dt);
  }

  /** The list is reused. */
  targets(): readonly GameEntity[] {
    const { entities, standing } = this;
    let count = 0;
    for (const entity of entities) if (isTarget(entity)) standing[count++] = entity;
    standing.length = count;
    return standing;
  }

  /** Nothing solid stands within so many metres along the ground. */
  free(point: Vector3, radius = 3): boolean {
    const { surface } = this;
    const up = surface.upAt(point);
    const other = up.clone();
    return !this.entities.some((entity) => {
      if (!isTarget(entity) || entity.air) return false;
      const room = ROOM[entity.kind] ?? Math.min(MOST_ROOM, entity.hitR);
      return surface.upAt(entity.g?.position ?? entity.pos, other).angleTo(up) * surface.radius < radius + room;
    });
  }

  /** How many targets there are of each kind that ever was here. */
  census(): Record<string, number> {
    const kinds: Record<string, number> = {};
    for (const entity of this.entities) kinds[entity.kind] = (kinds[entity.kind] ?? 0) + Number(isTarget(entity));
    return kinds;
  }

  clear(): void {
    this.known.clear();
    for (const list of [this.entities, this.updaters, this.standing]) list.length = 0;
  }
}
