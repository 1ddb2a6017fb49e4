import { type Object3D, Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';
import type { BattleRegistry, EnemyTankEntity } from '../contracts/battle-context';
import type { GameEntity } from '../contracts/game-entity';

export interface DrawnMoversParts {
  registry: Pick<BattleRegistry, 'entities'>;
  /** Its time goes on with every step, s. */
  clock: { readonly time: number };
  /** Arc and ring of the next shot: they go along with the gun. */
  aimMarks: readonly Object3D[];
  tankVelocity(): Point3;
}

/** Where a thing was after the last step that a picture has seen, and how it came there. */
interface Course {
  readonly position: Vector3;
  readonly velocity: Vector3;
  time: number;
}

/** What travels fast and steadily enough for the eye to follow it. */
const TRAVELLERS: ReadonlySet<string> = new Set(['enemy', 'train', 'coupler', 'traffic', 'bomber']);
/** Anything faster was put there, m/s. */
const FASTEST = 120;

/** Takes what travels back to the picture's own moment, like the player's tank: it would judder beside it otherwise. */
export class DrawnMovers {
  private readonly courses = new WeakMap<Object3D, Course>();
  private readonly moved: Object3D[] = [];
  /** Where the game has them; the vectors are used again for every picture. */
  private readonly truePlaces: Vector3[] = [];

  constructor(private readonly parts: DrawnMoversParts) {}

  /** By so many seconds; `release` puts everything where the game has it. */
  pose(lag: number): void {
    const { registry, aimMarks, tankVelocity } = this.parts;
    for (const mark of aimMarks) this.takeBack(mark, tankVelocity(), lag);
    for (const entity of registry.entities) {
      const node = TRAVELLERS.has(entity.kind) ? modelOf(entity) : undefined;
      if (node) this.takeBack(node, this.velocityOf(node), lag);
    }
  }

  release(): void {
    const { moved, truePlaces } = this;
    for (let index = 0; index < moved.length; index++) moved[index]?.position.copy(truePlaces[index]!);
    moved.length = 0;
  }

  private takeBack(node: Object3D, velocity: Point3, lag: number): void {
    const index = this.moved.push(node) - 1;
    this.truePlaces[index] = (this.truePlaces[index] ?? new Vector3()).copy(node.position);
    node.position.addScaledVector(velocity, -lag);
  }

  /** Taken from the model's own way: not everything that moves has a body that knows its speed. */
  private velocityOf(node: Object3D): Vector3 {
    const { time } = this.parts.clock;
    const course = this.courses.get(node) ?? { position: node.position.clone(), velocity: new Vector3(), time };
    this.courses.set(node, course);
    const { position, velocity } = course;
    if (time > course.time) {
      velocity.subVectors(node.position, position).divideScalar(time - course.time);
      if (velocity.length() > FASTEST) velocity.set(0, 0, 0);
      position.copy(node.position);
      course.time = time;
    }
    return velocity;
  }
}

function modelOf(entity: GameEntity): Object3D | undefined {
  return entity.kind === 'enemy' ? (entity as EnemyTankEntity).t.g : entity.g;
}
