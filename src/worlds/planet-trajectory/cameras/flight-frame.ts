import { Quaternion, Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import { rotationBetween, tangentToward, turnToward } from './sphere-turns';

/** How fast the frame goes round after a ricochet, rad/s. */
const FLIGHT_TURN = 2.3;
const HEADING_TURN = 1.8;
/** Squared level share of a flight below which it has no heading to speak of. */
const LEAST_HEADING = 0.03;

const here = new Vector3();
const flight = new Vector3();
const level = new Vector3();
const carry = new Quaternion();

/** The frame of something in flight: it is carried over the planet's curve, and turns after the flight gently. */
export class FlightFrame {
  readonly up = new Vector3(0, 1, 0);
  readonly forward = new Vector3(0, 0, 1);
  readonly right = new Vector3(1, 0, 0);
  /** Unit direction of the flight. */
  readonly velocity = new Vector3(0, 0, 1);
  private started = false;

  constructor(private readonly centre: Vector3) {}

  reset(): void {
    this.started = false;
    this.forward.set(0, 0, 1);
  }

  follow(point: Readonly<Point3>, velocity: Readonly<Point3>, dt: number): this {
    const { up, forward, right } = this;
    const moves = flight.copy(velocity).lengthSq() > 1e-8;
    flight.normalize();
    here.subVectors(point, this.centre).normalize();
    if (this.started) {
      rotationBetween(up, here, forward, carry);
      this.velocity.applyQuaternion(carry);
      tangentToward(here, forward.applyQuaternion(carry), forward);
    } else {
      tangentToward(here, flight, forward);
      this.velocity.copy(moves ? flight : forward);
      this.started = true;
    }
    up.copy(here);
    if (moves) {
      turnToward(this.velocity, flight, FLIGHT_TURN * dt, forward);
      if (level.copy(flight).projectOnPlane(up).lengthSq() > LEAST_HEADING) {
        turnToward(forward, level.normalize(), HEADING_TURN * dt, right.crossVectors(up, forward));
      }
      tangentToward(up, forward, forward);
    }
    right.crossVectors(up, forward).normalize();
    return this;
  }
}
