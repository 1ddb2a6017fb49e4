import { Vector3 } from 'three';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import { EntityGrid, TOUCH_MARGIN } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';

/** Along more than this the grid finds so much that the whole list is quicker, m. */
const LONG_SEGMENT = 120;

const middle = new Vector3();

export function isTarget({ alive, targetable }: GameEntity): boolean {
  return alive && targetable !== false;
}

/** Finds the few entities near a place. The grid measures in world x and z, which misses nothing on a sphere either. */
export class TargetIndex {
  entities: readonly GameEntity[] = [];
  private readonly grid: EntityGrid;
  private readonly found: GameEntity[] = [];

  constructor(planetRadius: number) {
    this.grid = new EntityGrid(planetRadius, planetRadius);
  }

  /** Once a step. */
  age(): void {
    this.grid.age();
  }

  /** Targets only, in the order of the list. */
  readonly near = (point: Point3, radius: number, out: GameEntity[]): GameEntity[] => {
    let kept = 0;
    for (const entity of this.grid.near(this.entities, point, radius, out)) if (isTarget(entity)) out[kept++] = entity;
    out.length = kept;
    return out;
  };

  /** At least all that a segment could meet, the dead among them. The list is reused. */
  along(from: Vector3, to: Vector3): readonly GameEntity[] {
    const length = from.distanceTo(to);
    if (length > LONG_SEGMENT) return this.entities;
    return this.grid.near(this.entities, middle.lerpVectors(from, to, 0.5), length / 2 + TOUCH_MARGIN, this.found);
  }
}
