import type { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { PointXZ } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';

/** Length of the stretches in which a path is looked at, m. */
const STRETCH = 16;
/** How far beside its path a round still may touch something, m. */
const MARGIN = 8;

/** Seen from above: where a round passes, it comes down. */
function isBeside(entity: GameEntity, from: PointXZ, x: number, z: number, margin: number): boolean {
  const reach = margin + Math.max(entity.contactRadius ?? entity.radius, entity.air ? entity.hitR : 0);
  const dx = entity.pos.x - from.x;
  const dz = entity.pos.z - from.z;
  const length = x * x + z * z;
  const share = length > 0 ? clamp((dx * x + dz * z) / length, 0, 1) : 0;
  return (dx - x * share) ** 2 + (dz - z * share) ** 2 <= reach * reach;
}

/** Of everything on the map, the few things that a traced round is passing. */
export class PassedTargets {
  private readonly alongPath: GameEntity[] = [];
  private readonly nearby: GameEntity[] = [];
  private readonly start: PointXZ = { x: 0, z: 0 };
  private stretch = -1;

  aimAlong(origin: PointXZ, velocity: PointXZ, seconds: number, entities: readonly GameEntity[]): void {
    const { alongPath, start } = this;
    start.x = origin.x;
    start.z = origin.z;
    this.stretch = -1;
    alongPath.length = 0;
    for (const entity of entities) {
      if (entity.alive && isBeside(entity, start, velocity.x * seconds, velocity.z * seconds, MARGIN)) {
        alongPath.push(entity);
      }
    }
  }

  /** The targets round a point of the path. */
  at(point: Vector3): readonly GameEntity[] {
    const stretch = Math.floor(Math.hypot(point.x - this.start.x, point.z - this.start.z) / STRETCH);
    if (stretch === this.stretch) return this.nearby;
    this.stretch = stretch;
    return this.around(point, STRETCH + MARGIN);
  }

  /** Those within a distance of a point. */
  around(point: Vector3, distance: number): readonly GameEntity[] {
    this.nearby.length = 0;
    for (const entity of this.alongPath) if (isBeside(entity, point, 0, 0, distance)) this.nearby.push(entity);
    return this.nearby;
  }
}
