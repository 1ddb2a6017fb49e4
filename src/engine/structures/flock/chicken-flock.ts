import { Vector3 } from 'three';
import { GRAVITY } from '../../../math/ballistics';
import { lcgRandom, type RandomStream } from '../../../math/random-streams';
import { clamp } from '../../../math/scalars';
import type { Point3, PointXZ, Triple } from '../../../math/vectors';
import type { Updatable } from '../../contracts/game-entity';
import type { CoopContext, Pose } from '../../contracts/structure-context';
import { Chicken, ROOSTER } from './chicken';
import { FlockView } from './flock-view';
import { createPointActor } from './point-actors';

export interface FlockOptions {
  seed?: number;
  /** Half the map's width and depth, m. */
  half?: number;
  halfZ?: number;
}

export interface BirdState {
  index: number;
  rooster: boolean;
  alive: true;
  position: Triple;
  velocity: Triple;
  mass: number;
  shape: 'Particle';
  radius: number;
  panic: number;
}

export interface FlockState {
  released: boolean;
  hens: number;
  roosters: number;
  alive: number;
  escaped: number;
  /** Draw calls. */
  batches: number;
  birds: BirdState[];
}

const BIRDS = 8;
const FLOCK_SALT = 1535601969;
const HEN_MASS = 1.8; // kg
const ROOSTER_MASS = 2.6;

/** Distances in m, speeds in m/s. */
const PEN_FLOOR = 0.17;
const DOORSTEP = 3.6;
const THROUGH_DOOR = 1.3;
const ESCAPED = 12;
const ARRIVED = 8;
const EDGE = 26;
const DRY = 0.4;
const LOOKS_AHEAD = 4;
const HEN_SPEED = 5.8;
const ROOSTER_SPEED = 6.9;
const FRIGHT = 1.5;
const TRIES = 18;
const PACE_TIME = 0.4; // s

const heading = new Vector3();
const support = new Vector3();
const wanted = new Vector3();
const moving = new Vector3();
const push = new Vector3();

/**
 * Seven hens and a rooster: penned until their coop breaks, then on the run all over the map, round walls, along shores
 * and through water.
 */
export class ChickenFlock implements Updatable {
  readonly kind = 'flock';
  readonly alive = true;
  readonly birds: readonly Chicken[];
  readonly half: number;
  readonly halfZ: number;
  /** s */
  time = 0;
  released = false;
  /** Before the door, once it is open. */
  exit?: Vector3;
  private readonly random: RandomStream;
  private readonly view: FlockView;
  private readonly home: Vector3;
  private readonly door: Vector3;

  constructor(
    readonly ctx: CoopContext,
    { position, quaternion }: Pose,
    { seed = 1, half = 240, halfZ = half }: FlockOptions = {},
  ) {
    this.half = half;
    this.halfZ = halfZ;
    this.random = lcgRandom(seed ^ FLOCK_SALT);
    this.home = position.clone();
    this.door = new Vector3(0, 0, DOORSTEP).applyQuaternion(quaternion).add(position);
    this.view = new FlockView(ctx.scene);
    this.birds = Array.from({ length: BIRDS }, (_, index) => {
      const perch = new Vector3(((index % 4) - 1.5) * 0.75, 0, -0.9 + Math.floor(index / 4) * 0.9);
      perch.applyQuaternion(quaternion).add(position);
      perch.y = Math.max(this.groundAt(perch) + 0.025, position.y + PEN_FLOOR);
      const body = createPointActor(ctx.physics, perch, { mass: index === ROOSTER ? ROOSTER_MASS : HEN_MASS });
      const bird = new Chicken(this, index, body, this.random() * 2 * Math.PI);
      body.sleep();
      ctx.registerBird(bird);
      return bird;
    });
    this.view.draw(this.birds, false);
  }

  release(): void {
    if (this.released) return;
    this.released = true;
    this.exit = this.door;
    for (const bird of this.birds) {
      bird.waypoint = this.exit;
      bird.panic = 3 + 3 * this.random();
      bird.body.allowSleep = false;
      bird.body.wakeUp();
    }
    this.ctx.message('КУРИНЫЙ ПЕРЕВОРОТ · СЕМЕРО И ПЕТУХ НА СВОБОДЕ');
  }

  /** Gives a bird somewhere to run: anywhere dry on the map. */
  target(bird: Chicken): void {
    const across = this.half - EDGE;
    const along = this.halfZ - EDGE;
    for (let count = 0; count < TRIES; count++) {
      const x = (2 * this.random() - 1) * across;
      const z = (2 * this.random() - 1) * along;
      if (this.groundAt({ x, z }) <= DRY) continue;
      bird.waypoint = { x, y: 0, z };
      return;
    }
    bird.waypoint = {
      x: clamp(bird.pos.x + (this.random() - 0.5) * 90, -across, across),
      y: 0,
      z: clamp(bird.pos.z + (this.random() - 0.5) * 90, -along, along),
    };
  }

  blast(bird: Chicken, centre: Point3, radius: number, damage: number): void {
    const { body } = bird;
    if (!this.released || damage <= 0) return;
    push.set(body.position.x - centre.x, body.position.y - centre.y, body.position.z - centre.z);
    const distance = push.length();
    if (distance > radius) return;
    push.y = Math.max(0.35, push.y + 0.6);
    push.setLength(Math.min(18, 0.13 * damage) * (1 - distance / radius) * body.mass);
    this.ctx.physics.impulse(body, body.position, push);
    bird.panic = 5;
    bird.exiting = false;
    this.target(bird);
  }

  /** Steers the birds by what they met in the last physics step. */
  update(dt: number): boolean {
    this.time += dt;
    if (this.released) this.feelContacts();
    let isAstir = this.released;
    for (const bird of this.birds) {
      const place = bird.body.position as unknown as Vector3;
      isAstir ||= !bird.pos.equals(place);
      bird.pos.copy(place);
      if (this.released) this.run(bird, dt);
    }
    if (isAstir) this.view.draw(this.birds, this.released);
    return true;
  }

  state(): FlockState {
    return {
      released: this.released,
      hens: BIRDS - 1,
      roosters: 1,
      alive: BIRDS,
      escaped: this.birds.filter((bird) => bird.escaped).length,
      batches: 3,
      birds: this.birds.map(({ index, rooster, body, panic }) => ({
        index,
        rooster,
        alive: true,
        position: body.position.toArray(),
        velocity: body.velocity.toArray(),
        mass: body.mass,
        shape: 'Particle',
        radius: body.boundingRadius,
        panic,
      })),
    };
  }

  private groundAt({ x, z }: PointXZ): number {
    return this.ctx.height?.(x, z) ?? 0;
  }

  private feelContacts(): void {
    for (const bird of this.birds) {
      bird.isStanding = false;
      bird.isAtWall = false;
      bird.wall.set(0, 0, 0);
    }
    for (const { bi, bj, ni, enabled } of this.ctx.physics.world.contacts) {
      if (!enabled || (!bi.isPointActor && !bj.isPointActor)) continue;
      const bird = (bi.isPointActor ? bi : bj).gameEntity;
      if (!(bird instanceof Chicken)) continue;
      // The normal points from the first body to the second.
      const side = bi.isPointActor ? -1 : 1;
      if (side * ni.y > 0.3) {
        bird.ground.set(side * ni.x, side * ni.y, side * ni.z);
        bird.isStanding = true;
      } else if (Math.abs(ni.y) < 0.4) {
        bird.wall.x += side * ni.x;
        bird.wall.z += side * ni.z;
        bird.isAtWall = true;
      }
    }
    // In a corner the way out lies between the walls.
    for (const bird of this.birds) bird.wall.normalize();
  }

  private run(bird: Chicken, dt: number): void {
    const { body, pos } = bird;
    const { velocity } = body;
    bird.panic = Math.max(0, bird.panic - dt);
    bird.hop = Math.max(0, bird.hop - dt);
    if (distance(pos, this.home) > ESCAPED) bird.escaped = true;
    if (bird.exiting && this.exit && distance(pos, this.exit) < THROUGH_DOOR) {
      bird.exiting = false;
      this.target(bird);
    }
    if (!bird.exiting && (!bird.waypoint || distance(pos, bird.waypoint) < ARRIVED)) this.target(bird);

    const ground = this.groundAt(pos);
    const isSwimming = ground < -0.15 && pos.y < 0.5;
    if (isSwimming) {
      body.force.y += body.mass * clamp(GRAVITY + (0.12 - pos.y) * 12 - velocity.y * 4, 0, 24);
    }
    if (bird.isStanding || isSwimming || pos.y < ground + 0.07) this.push(bird, isSwimming, dt);

    const speed = Math.hypot(velocity.x, velocity.z);
    if (speed > 0.2) bird.yaw = Math.atan2(velocity.x, velocity.z);
    bird.phase += dt * (8 + 2.2 * speed);
  }

  private push(bird: Chicken, isSwimming: boolean, dt: number): void {
    const { body, pos } = bird;
    this.chooseHeading(bird, isSwimming);
    if (isSwimming) support.set(0, 1, 0);
    else if (bird.isStanding) support.copy(bird.ground);
    else this.ctx.normal(pos.x, pos.z, support);

    const speed = (bird.rooster ? ROOSTER_SPEED : HEN_SPEED) + (bird.panic > 0 ? FRIGHT : 0);
    wanted.copy(heading).projectOnPlane(support).setLength(speed);
    moving.copy(body.velocity as unknown as Vector3).projectOnPlane(support);
    wanted.sub(moving).multiplyScalar(7).clampLength(0, 65);
    body.force.x += wanted.x * body.mass;
    body.force.y += wanted.y * body.mass;
    body.force.z += wanted.z * body.mass;
    body.wakeUp();

    // Running to and fro along a wall is no way either, so a moment's mean counts.
    bird.pace.lerp(push.copy(body.velocity as unknown as Vector3), Math.min(1, dt / PACE_TIME));
    const isSlow = Math.hypot(bird.pace.x, bird.pace.z) < 0.5;
    bird.stalled = isSlow ? bird.stalled + dt : 0;
    if (bird.stalled <= 0.55 || bird.hop > 0) return;
    push.set(heading.x * 0.6, 3.6, heading.z * 0.6).multiplyScalar(body.mass);
    this.ctx.physics.impulse(body, body.position, push);
    bird.hop = 1;
    bird.stalled = 0;
    // Some corners can't be hopped out of: it looks for another way.
    if (!bird.exiting) this.target(bird);
  }

  /** Towards the waypoint, but along walls and shores, and never quite straight. */
  private chooseHeading(bird: Chicken, isSwimming: boolean): void {
    const { pos, wall, waypoint = this.home, exiting } = bird;
    // Half of them turn left, half right.
    const side = bird.index % 2 === 1 ? 1 : -1;
    heading.set(waypoint.x - pos.x, 0, waypoint.z - pos.z).normalize();
    if (bird.isAtWall && wall.dot(heading) < -0.05) {
      heading.set(-side * wall.z + 0.45 * wall.x, 0, side * wall.x + 0.45 * wall.z).normalize();
    }
    if (exiting) return;
    if (!isSwimming) {
      push.copy(heading).multiplyScalar(LOOKS_AHEAD).add(pos);
      if (this.groundAt(push) < 0.1) heading.set(-side * heading.z, 0, side * heading.x);
    }
    const way = Math.atan2(heading.x, heading.z) + 0.38 * Math.sin(5.1 * this.time + bird.phase);
    heading.set(Math.sin(way), 0, Math.cos(way));
  }
}

function distance(a: PointXZ, b: PointXZ): number {
  return Math.hypot(a.x - b.x, a.z - b.z);
}
