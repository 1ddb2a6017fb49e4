import type { Body } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import { attitudeOf } from '../../../../math/attitude';
import { UP } from '../../../../math/axes';
import { GRAVITY } from '../../../../math/ballistics';
import { copyPoint, copyRotation, type Point3 } from '../../../../math/vectors';
import type { GroundFrame } from '../../../contracts/ground-frame';
import type { RailRoute, SpatialRailRoute } from '../../../contracts/structure-context';
import { emptyRailSample } from '../../../flat-world/ground/rail/rail-route';

/** The rails under a car; directions are unit vectors. */
export class RailPlace {
  readonly position = new Vector3();
  /** The way along which the motor pulls, and the same a little farther on. */
  readonly tangent = new Vector3();
  readonly ahead = new Vector3();
  /** The axis of steering. */
  readonly axis = new Vector3();
  /** The deck's normal. */
  readonly upright = new Vector3();
  /** How hard the slope holds back what runs along the tangent, m/s². */
  slope = 0.5;
}

/** What a train runs on. `dir` is 1 or −1: which way along it. */
export interface Railway {
  /** Its grades change so fast that the motor has to reckon with each car's own, not with the locomotive's for all. */
  readonly isHilly: boolean;
  /** Sets a car on the rails at its speed, so many metres behind the start. */
  place(body: Body, behind: number, dir: number, speed: number): void;
  find(point: Point3, dir: number, out: RailPlace): void;
  /** Limits the torque that keeps a car upright, in place. */
  limit(torque: Vector3, most: number): void;
}

/** A car looks this far ahead, so that it turns with the rails and not after them, m. */
const LOOK_AHEAD = 5;
/** The straight railway's climb is measured so far to both sides, m. */
const REACH = 3;
/** The middle of a car over its rails, before the springs give way, m. */
const RIDE_HEIGHT = 2.5;

const place = new Vector3();
const way = new Vector3();
const attitude = new Quaternion();
const under = emptyRailSample();
const before = emptyRailSample();

interface FlatRailwayOptions {
  /** Of the straight railway, and where on it the locomotive starts, m. */
  x: number;
  z: number;
  height(z: number): number;
  route?: RailRoute;
  /** Where the locomotive starts on a route, m. */
  along: number;
}

/** A straight railway along z, or the wide map's ring. Cars steer about +y, and the motor pulls level. */
export class FlatRailway implements Railway {
  readonly isHilly = false;

  constructor(private readonly options: FlatRailwayOptions) {}

  place({ position, quaternion, velocity }: Body, behind: number, dir: number, speed: number): void {
    const { route, along, z: start } = this.options;
    const { x, y, z, tx, tz, grade } = route?.at(along - dir * behind) ?? this.straightAt(start - dir * behind);
    position.set(x, y + RIDE_HEIGHT, z);
    quaternion.setFromEuler(-dir * Math.atan(grade), Math.atan2(tx * dir, tz * dir), 0, 'YXZ');
    velocity.set(tx * dir * speed, 0, tz * dir * speed);
  }

  find(point: Point3, dir: number, out: RailPlace): void {
    const { route } = this.options;
    const near = route?.nearest(point.x, point.z, Number.POSITIVE_INFINITY, under);
    const here = near ?? this.straightAt(point.z);
    const ahead = route && near ? route.at(near.s + dir * LOOK_AHEAD, before) : here;
    const { tx, tz, grade } = here;
    out.position.copy(here);
    out.tangent.set(tx, 0, tz);
    out.ahead.set(ahead.tx, 0, ahead.tz);
    out.axis.copy(UP);
    out.upright.set(-tx * grade, 1, -tz * grade).normalize();
    out.slope = GRAVITY * grade;
  }

  limit(torque: Vector3, most: number): void {
    torque.clampScalar(-most, most);
  }

  private straightAt(z: number): typeof straight {
    const { x, height } = this.options;
    straight.x = x;
    straight.y = height(z);
    straight.z = z;
    straight.grade = (height(z + REACH) - height(z - REACH)) / (2 * REACH);
    return straight;
  }
}

const straight = { x: 0.5, y: 0.5, z: 0.5, tx: 0, tz: 1, grade: 0.5 };

/** A ring round a planet. Cars steer about the deck's normal, and the motor pulls along the rails. */
export class SpatialRailway implements Railway {
  readonly isHilly = true;

  constructor(
    private readonly route: SpatialRailRoute,
    private readonly ground: GroundFrame,
    /** Where the locomotive starts, m. */
    private readonly along: number,
  ) {}

  place({ position, quaternion, velocity }: Body, behind: number, dir: number, speed: number): void {
    const { position: deck, up, tangent } = this.route.at(this.along - dir * behind);
    copyPoint(place.copy(deck).addScaledVector(up, RIDE_HEIGHT), position);
    way.copy(tangent).multiplyScalar(dir);
    copyRotation(attitudeOf(place.copy(up).projectOnPlane(tangent), way, attitude), quaternion);
    copyPoint(way.multiplyScalar(speed), velocity);
  }

  find(point: Point3, dir: number, out: RailPlace): void {
    const { position, up, tangent, s } = this.route.nearest(place.copy(point));
    out.position.copy(position);
    out.tangent.copy(tangent);
    out.axis.copy(out.upright.copy(up).projectOnPlane(tangent).normalize());
    out.slope = -this.ground.gravity(point, way).dot(tangent);
    out.ahead.copy(this.route.at(s + dir * LOOK_AHEAD).tangent);
  }

  limit(torque: Vector3, most: number): void {
    torque.clampLength(0, most);
  }
}
