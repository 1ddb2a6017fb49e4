import { type Object3D, Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';

/** `velocity` in m/s, in the frame of the node's parent. Without it, it is taken from the way the node has come. */
export type MoverVisitor = (node: Object3D, velocity?: Point3) => void;

/** Where a thing was after the last step that a frame has seen, and how it came there. */
interface Course {
  readonly position: Vector3;
  readonly velocity: Vector3;
  time: number;
}

/** Anything faster was put there, m/s. What really flies faster has to tell its velocity. */
const FASTEST = 120;

/** Takes what travels back to the frame's own moment, like the player's tank: it would judder beside it otherwise. */
export class DrawnMovers {
  private readonly single = new Map<Object3D, Point3 | undefined>();
  private readonly lists: ((visit: MoverVisitor) => void)[] = [];
  private readonly courses = new WeakMap<Object3D, Course>();
  private readonly moved: Object3D[] = [];
  /** Where the game has them; the vectors are used again for every frame. */
  private readonly truePlaces: Vector3[] = [];
  private lag = 0;

  /** The clock's time goes on with every step, s. */
  constructor(private readonly clock: { readonly time: number }) {}

  /** Until it is deleted. A velocity is read for every frame. */
  add(node: Object3D, velocity?: Point3): void {
    this.single.set(node, velocity);
  }

  delete(node: Object3D): void {
    this.single.delete(node);
  }

  /** For things that come and go: `list` is called for every frame, and visits those that there are. */
  addEach(list: (visit: MoverVisitor) => void): void {
    this.lists.push(list);
  }

  /** By so many seconds; `release` puts everything where the game has it. */
  pose(lag: number): void {
    this.lag = lag;
    for (const [node, velocity] of this.single) this.takeBack(node, velocity);
    for (const list of this.lists) list(this.takeBack);
  }

  release(): void {
    const { moved, truePlaces } = this;
    for (let index = moved.length - 1; index >= 0; index--) moved[index]!.position.copy(truePlaces[index]!);
    moved.length = 0;
  }

  private readonly takeBack: MoverVisitor = (node, velocity = this.velocityOf(node)) => {
    const index = this.moved.push(node) - 1;
    this.truePlaces[index] = (this.truePlaces[index] ?? new Vector3()).copy(node.position);
    node.position.addScaledVector(velocity, -this.lag);
  };

  /** Not everything that moves has a body that knows its speed. */
  private velocityOf(node: Object3D): Vector3 {
    const { time } = this.clock;
    const course = this.courses.get(node) ?? { position: node.position.clone(), velocity: new Vector3(), time };
    this.courses.set(node, course);
    const { position, velocity } = course;
    if (time !== course.time) {
      velocity.subVectors(node.position, position).divideScalar(time - course.time);
      if (time < course.time || velocity.length() > FASTEST) velocity.set(0, 0, 0);
      position.copy(node.position);
      course.time = time;
    }
    return velocity;
  }
}
