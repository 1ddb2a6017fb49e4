import type { Body } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';

/** Whoever looks after the birds. */
interface Keeper {
  blast(bird: Chicken, centre: Point3, radius: number, damage: number): void;
}

/** What a bird stands on. */
interface BirdSupport {
  readonly normal: Vector3;
  /** On the other body, in world axes. */
  readonly point: Vector3;
  body: Body;
}

/** How one leg was drawn on a sphere: its foot's lift, and how far it was moved to meet the ground, m. */
interface BirdFoot {
  swing: number;
  correction: number;
  grounded: boolean;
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
  /** Its level heading, a unit vector. */
  readonly forward = new Vector3(0, 0, 1);
  readonly up = new Vector3(0, 1, 0);
  /** Along the ground, m/s. */
  walkSpeed = 0;
  /** It can push itself on: it stands or swims. */
  grounded = true;
  swimming = false;
  readonly drawQuaternion = new Quaternion();
  readonly feet: readonly BirdFoot[] = [0, 1].map(() => ({ swing: 0, correction: 0, grounded: true }));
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
  support: BirdSupport | null = null;
  readonly wall = new Vector3();
  isAtWall = false;
  private readonly footing: BirdSupport;

  constructor(
    readonly flock: Keeper,
    readonly index: number,
    readonly body: Body,
    /** Of its step, rad. */
    public phase: number,
  ) {
    this.rooster = index === ROOSTER;
    this.name = this.rooster ? 'ПЁСТРЫЙ ПЕТУХ' : `КУРИЦА ${index + 1}`;
    this.pos.copy(body.position);
    this.footing = { normal: new Vector3(), point: new Vector3(), body };
    body.gameEntity = this;
  }

  /** About +y; 0 looks along +z. */
  get yaw(): number {
    return Math.atan2(this.forward.x, this.forward.z);
  }

  /** `offset` leads from the other body's centre to the place. */
  standOn(other: Body, offset: Point3, normal: Point3): void {
    const { footing } = this;
    footing.body = other;
    footing.point.addVectors(other.position, offset);
    footing.normal.copy(normal);
    this.support = footing;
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
