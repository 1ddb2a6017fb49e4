import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { type SurfaceHeading, transferYaw } from '../../../../src/engine/combat/tank/transfer-yaw';

/** Where a yaw points, seen from the frame that it is counted in. */
function heading(yaw: number, { up, forward }: SurfaceHeading): Vector3 {
  return forward.clone().applyAxisAngle(up, yaw);
}

test('the gun keeps its heading when the frame turns, and leans over with the ground', () => {
  const start = { up: new Vector3(0, 1, 0), forward: new Vector3(0, 0, 1) };
  const turned = { up: start.up, forward: new Vector3(1, 0, 0) };
  expect(transferYaw(0.4, undefined, turned)).toBe(0.4);
  const kept = heading(transferYaw(0.4, start, turned), turned);
  expect(kept.distanceTo(heading(0.4, start))).toBeCloseTo(0);

  // A quarter of the way round the planet, along the gun: it still points on ahead.
  const ahead = { up: new Vector3(0, 0, 1), forward: new Vector3(1, 0, 0) };
  expect(heading(transferYaw(0, start, ahead), ahead).distanceTo(new Vector3(0, -1, 0))).toBeCloseTo(0);
});
