import type { Body } from 'cannon-es';
import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';

/** Whoever looks after the birds. */
interface Keeper {
  blast(bird: Chicken, centre: Point3, radius: number, damage: number): void;
}

export const ROOSTER = 7;

/** Rounds miss it and nothing kills it: blasts only send it flying. */
export class Chicken implements GameEntity {
  static readonly className = 'Chicken';

  readonly kind = 'chicken';
  readonly name: string;
  readonly rooster: boolean;
  alive = true;
  readonly radius = 0.1;
  readonly hitR = 0;
  readonly pos = new Vector3();
  /** 0 looks along +z. */
  yaw = 0;
  /** Seconds of fright left. */
  panic = 0;
  waypoint?: Point3;
  /** Until it is through the door. */
  exiting = true;
  escaped = false;
  /** How it has moved of late, m/s. */
  readonly pace = new Vector3();
  /** Seconds without getting on. */
  stalled = 0;
  /** Seconds until it may hop again. */
  hop = 0;
  /** What it stood on and ran into in the last step. */
  readonly ground = new Vector3();
  readonly wall = new Vector3();
  isStanding = false;
  isAtWall = false;

  constructor(
    readonly flock: Keeper,
    readonly index: number,
    readonly body: Body,
    /** Of its step, rad. */
    public phase: number,
  ) {
    this.rooster = index === ROOSTER;
    this.name = this.rooster ? 'ПЁСТРЫЙ ПЕТУХ' : `КУРИЦА ${index + 1}`;
    this.pos.copy(body.position as unknown as Vector3);
    body.gameEntity = this;
  }

  hitCheck(): boolean {
    return false;
  }

  impact(): number {
    return 0;
  }

  blast(centre: Point3, radius: number, damage: number): void {
    this.flock.blast(this, centre, radius, damage);
  }
}
