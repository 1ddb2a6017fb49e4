import { Vector3 } from 'three';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import { EntityGrid, TOUCH_MARGIN } from '../../../engine/library';
import { emptyList } from '../../../math/lists';
import type { Point3 } from '../../../math/vectors';

/** A segment is looked along in pieces of at most this length; for the longest the whole list is quicker, m. */
const SEGMENT = { piece: 60, longest: 720 };

const middle = new Vector3();

export function isTarget({ alive, targetable }: GameEntity): boolean {
  return alive && targetable !== false;
}

/** Finds the few entities near a place. The grid measures in world x and z, which misses nothing on a sphere either. */
export class TargetIndex {
  entities: readonly GameEntity[] = [];
  private readonly grid: EntityGrid;
  private readonly found: GameEntity[] = [];
  private readonly besidePiece: GameEntity[] = [];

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
    if (!(length <= SEGMENT.longest)) return this.entities;
    const { grid, entities, found, besidePiece } = this;
    const pieces = Math.max(1, Math.ceil(length / SEGMENT.piece));
    emptyList(found);
    for (let piece = 0; piece < pieces; piece++) {
      middle.lerpVectors(from, to, (piece + 0.5) / pieces);
      for (const entity of grid.near(entities, middle, length / pieces / 2 + TOUCH_MARGIN, besidePiece)) {
        if (piece === 0 || !found.includes(entity)) found.push(entity);
      }
    }
    return found;
  }
}
