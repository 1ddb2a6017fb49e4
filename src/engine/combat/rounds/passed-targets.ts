import type { Vector3 } from 'three';
import { emptyList } from '../../../math/lists';
import { clamp, flatLength } from '../../../math/scalars';
import type { PointXZ } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';
import { TOUCH_MARGIN } from './shot-contact';

/** Length of the stretches in which a path is looked at, m. */
const STRETCH = 16;
/** How far beside its path a round still may touch something, m. */
const MARGIN = 8;

/** One look at the whole map serves so many traces, while the path's ends and the things on it move so many metres. */
const CORRIDOR = { traces: 6, pathWay: 16, thingsWay: 8 };

/** A straight piece of the path, seen from above: where a round passes, it comes down. */
interface Stretch {
  readonly from: PointXZ;
  /** How far it leads. */
  readonly way: PointXZ;
  /** How far beside it things count, m. */
  margin: number;
}

function isBeside(entity: GameEntity, { from, way: { x, z }, margin }: Stretch): boolean {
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
  /** Those of them that the round itself may touch; the charges of a cluster fly wider. */
  private readonly inTheWay: GameEntity[] = [];
  private readonly nearby: GameEntity[] = [];
  private readonly path: Stretch = { from: { x: 0, z: 0 }, way: { x: 0, z: 0 }, margin: MARGIN };
  private readonly place: Stretch = { from: { x: 0, z: 0 }, way: { x: 0, z: 0 }, margin: 0 };
  private stretch = -1;
  /** A wider strip round a recent path, and what of which list stood in it. */
  private readonly corridor: Stretch = {
    from: { x: 0, z: 0 },
    way: { x: 0, z: 0 },
    margin: MARGIN + CORRIDOR.pathWay + CORRIDOR.thingsWay,
  };
  private readonly inCorridor: GameEntity[] = [];
  private looked: { entities: readonly GameEntity[]; count: number; tracesLeft: number } = {
    entities: [],
    count: 0,
    tracesLeft: 0,
  };

  aimAlong(origin: PointXZ, velocity: PointXZ, seconds: number, entities: readonly GameEntity[]): void {
    const { alongPath, inTheWay, path } = this;
    path.from.x = origin.x;
    path.from.z = origin.z;
    path.way.x = velocity.x * seconds;
    path.way.z = velocity.z * seconds;
    path.margin = MARGIN;
    this.stretch = -1;
    emptyList(alongPath);
    if (!this.corridorHolds(entities)) this.lookAtAll(entities);
    for (const entity of this.inCorridor) if (entity.alive && isBeside(entity, path)) alongPath.push(entity);
    path.margin = TOUCH_MARGIN;
    emptyList(inTheWay);
    for (const entity of alongPath) if (entity.air || isBeside(entity, path)) inTheWay.push(entity);
  }

  /** The targets round a point of the path. */
  at(point: Vector3): readonly GameEntity[] {
    const dx = point.x - this.path.from.x;
    const dz = point.z - this.path.from.z;
    const stretch = Math.floor(Math.sqrt(dx * dx + dz * dz) / STRETCH);
    if (stretch === this.stretch) return this.nearby;
    this.stretch = stretch;
    return this.gather(this.inTheWay, point, STRETCH + MARGIN);
  }

  /** Those within a distance of a point. */
  around(point: Vector3, distance: number): readonly GameEntity[] {
    return this.gather(this.alongPath, point, distance);
  }

  private corridorHolds(entities: readonly GameEntity[]): boolean {
    const { looked, path, corridor } = this;
    if (--looked.tracesLeft <= 0 || looked.entities !== entities || looked.count !== entities.length) return false;
    const shift = flatLength(path.from.x - corridor.from.x, path.from.z - corridor.from.z);
    return shift + flatLength(path.way.x - corridor.way.x, path.way.z - corridor.way.z) < CORRIDOR.pathWay;
  }

  private lookAtAll(entities: readonly GameEntity[]): void {
    const { corridor, inCorridor, path } = this;
    this.looked = { entities, count: entities.length, tracesLeft: CORRIDOR.traces };
    Object.assign(corridor.from, path.from);
    Object.assign(corridor.way, path.way);
    emptyList(inCorridor);
    for (let index = 0; index < entities.length; index++) {
      if (isBeside(entities[index]!, corridor)) inCorridor.push(entities[index]!);
    }
  }

  private gather(entities: readonly GameEntity[], point: Vector3, distance: number): readonly GameEntity[] {
    const { place } = this;
    place.from.x = point.x;
    place.from.z = point.z;
    place.margin = distance;
    emptyList(this.nearby);
    for (const entity of entities) if (isBeside(entity, place)) this.nearby.push(entity);
    return this.nearby;
  }
}
