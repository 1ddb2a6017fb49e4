import { Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { UP } from '../../../../src/math/axes';
import { directionAt } from '../../../../src/worlds/cell-planet-world/surface/arcs';
import { PoseMotion } from '../../../../src/worlds/cell-planet-world/surface/pose-motion';
import { barePlanet } from './bare-planet';

test('a place in a frame is the one that the districts give', () => {
  const { locations, terrain, radius } = barePlanet();
  const district = locations.locations[2]!;
  const place = terrain.surfacePoint(directionAt(district, 31, -48, radius), 2);
  expect(place.distanceTo(locations.point(district, 31, -48, 2))).toBeLessThan(1e-9);
});

test.each([1, -1])('two poses give velocities, whichever sign (%i) the quaternion has', (sign) => {
  const motion = new PoseMotion();
  const half = sign * Math.SQRT1_2;
  const leaning = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), 1);
  expect(motion.follow(new Vector3(), leaning, 1)).toBe(false);
  motion.follow(new Vector3(5, 0, 0), new Quaternion(0, half, 0, half).multiply(leaning), 1.5);
  expect(motion.follow(new Vector3(9, 0, 0), new Quaternion(), 1.5)).toBe(false);
  expect(motion.velocity.x).toBeCloseTo(10);
  expect(motion.angularVelocity.dot(UP)).toBeCloseTo(Math.PI);
});
