import { Vector3 } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { SummitFrame } from '../summit-frame';

/** Place and velocity are in the summit's frame. */
export interface LavaCube {
  readonly p: Vector3;
  readonly v: Vector3;
  /** Edge, m. */
  readonly size: number;
  /** About the frame's up, rad and rad/s. */
  angle: number;
  readonly spin: number;
  age: number;
  rest: boolean;
  bounces: number;
}

/** Moves a cube by one step; true when it has struck the ground. */
export type CubeFlight = (cube: LavaCube, dt: number) => boolean;

/** More than the map's own: the cubes look heavy, m/s². */
const FLAT_GRAVITY = 16;
/** Shares of the speed that a bounce leaves: off the ground, and along it. */
const BOUNCE = 0.22;
const SLIDE = 0.55;
const MOST_BOUNCES = 2;
const RESTING_SPEED = 2; // m/s

const world = new Vector3();
const pull = new Vector3();
const normal = new Vector3();

function countBounce(cube: LavaCube): true {
  cube.bounces++;
  cube.rest = cube.bounces > MOST_BOUNCES || cube.v.length() < RESTING_SPEED;
  if (cube.rest) cube.v.set(0, 0, 0);
  return true;
}

/** Cubes bounce straight up, whatever the slope. */
export function flatFlight(height: HeightAt): CubeFlight {
  return (cube, dt) => {
    const { p, v } = cube;
    if (!cube.rest) {
      v.y -= FLAT_GRAVITY * dt;
      p.addScaledVector(v, dt);
      cube.angle += cube.spin * dt;
      if (v.y >= 0) return false;
    }
    const lowest = height(p.x, p.z) + cube.size / 2;
    if (!cube.rest && p.y >= lowest) return false;
    p.y = lowest;
    if (cube.rest) return false;
    v.set(SLIDE * v.x, -BOUNCE * v.y, SLIDE * v.z);
    return countBounce(cube);
  };
}

/** Cubes fall towards the centre and glance off the slope. */
export function radialFlight({ ground, pose, frameToWorld }: SummitFrame): CubeFlight {
  const intoFrame = pose.quaternion.clone().invert();
  return function stepRadialCube(cube, dt) {
    const { p, v, size } = cube;
    frameToWorld(world.copy(p));
    if (!cube.rest) {
      ground.gravity(world, pull).applyQuaternion(intoFrame);
      p.addScaledVector(v, dt).addScaledVector(pull, (dt * dt) / 2);
      v.addScaledVector(pull, dt);
      cube.angle += cube.spin * dt;
      if (ground.altitude(frameToWorld(world.copy(p))) >= size / 2) return false;
    }
    ground.groundPoint(world, size / 2, world);
    p.subVectors(world, pose.position).applyQuaternion(intoFrame);
    if (cube.rest) return false;
    const closing = v.dot(ground.normal(world, normal).applyQuaternion(intoFrame));
    if (closing >= 0) return false;
    v.addScaledVector(normal, -(1 + BOUNCE) * closing).multiplyScalar(SLIDE);
    return countBounce(cube);
  };
}
