import type { Body } from 'cannon-es';
import type { Quaternion, Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { GroundFrame } from '../../contracts/ground-frame';

/** Lengths in m, speeds in m/s. */
export const START_HEIGHT = 30;
export const FERRY_HEIGHT = 50;
export const CIRCLE_HEIGHT = 52;
export const APPROACH_HEIGHT = 38;
/** Over the ground while the tank touches it. */
export const SET_DOWN_HEIGHT = 9.65;
export const CLIMB = 14;
export const SINK = 12;

/**
 * Where and how high the helicopter may fly over one kind of ground. It moves the helicopter's own position. Heights are
 * counted from the flight's own zero: the sea on the flat map, the ground below on a planet.
 */
export interface Flight {
  readonly ground: GroundFrame;
  /** The level heading at the start, and the place where the ferry meets the circle. */
  readonly direction: Vector3;
  readonly destination: Vector3;
  /** What the panel says on the ferry and on the circle. */
  readonly headings: { readonly ferry: string; readonly orbit: string };
  readonly circleHeight: number;
  height(): number;
  /** The result is reused. */
  circlePoint(angle: number): Point3;
  /** The height of the ground at a landing place, and that under the helicopter. */
  levelOf(place: Point3): number;
  levelBelow(): number;
  /** One step towards a height, within the flight's limits. */
  rise(height: number, dt: number): void;
  /** Climbs away without its load. */
  leave(metres: number): void;
  /** The tank's body has been put under the helicopter: the models follow. */
  carry(tank: Body, attitude: Quaternion, time: number, dt: number): void;
  setDown(tank: Body, place: Point3): void;
  /** The velocity of the carried tank at a point, as far as its rounds take it along. */
  cargoVelocityAt(point: Point3, out: Vector3): Vector3;
}
