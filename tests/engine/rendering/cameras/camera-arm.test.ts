import { Box3, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { clearCameraArm } from '../../../../src/engine/rendering/cameras/camera-arm';
import { among } from './among-walls';

const wall = (x0: number, z0: number, x1: number, z1: number): Box3 =>
  new Box3(new Vector3(x0, -50, z0), new Vector3(x1, 50, z1));

const pivot = new Vector3(0, 3, 0);

test('a free arm stays as it is; a wall far behind only shortens it', () => {
  const wanted = new Vector3(0, 8, -12);
  expect(clearCameraArm(among(), pivot, wanted)).toEqual({ fraction: 1, alternative: false, arm: 13 });
  expect(wanted).toEqual(new Vector3(0, 8, -12));
  const shortened = clearCameraArm(among(wall(-50, -9, 50, -8)), pivot, wanted);
  expect(shortened.alternative).toBe(false);
  expect(wanted.z).toBeGreaterThan(-8);
  expect(wanted.z).toBeLessThan(-7);
});

test('a wall right behind the tank makes the camera swing to the free side', () => {
  const wanted = new Vector3(0, 3, -12);
  const arm = clearCameraArm(among(wall(-50, -2, 50, -1)), pivot, wanted);
  expect(arm).toMatchObject({ alternative: true, arm: 12 });
  expect(wanted.x).toBeCloseTo(-12);
  clearCameraArm(among(wall(-50, -2, 50, -1), wall(-2, -50, -1, 50)), pivot, wanted.set(0, 3, -12));
  expect(wanted.x).toBeCloseTo(12);
});

test('out of a yard with a low wall the camera looks over it', () => {
  const low = (x0: number, z0: number, x1: number, z1: number) =>
    new Box3(new Vector3(x0, -50, z0), new Vector3(x1, 5, z1));
  const yard = among(low(-50, -3, 50, -2), low(-50, 2, 50, 3), low(-3, -50, -2, 50), low(2, -50, 3, 50));
  const wanted = new Vector3(0, 3, -12);
  expect(clearCameraArm(yard, pivot, wanted).arm).toBeGreaterThan(8);
  expect(wanted.y).toBeGreaterThan(7);
});

test('walled in on all sides, the camera takes the longest free place and says so', () => {
  const cell = among(wall(-50, -2, 50, -1), wall(-50, 1, 50, 2), wall(-3, -50, -2, 50), wall(2, -50, 3, 50));
  const wanted = new Vector3(0, 3, -12);
  const { arm } = clearCameraArm(cell, pivot, wanted);
  expect(arm).toBeCloseTo(pivot.distanceTo(wanted));
  expect(cell.cameraPointClear?.(wanted)).toBe(true);
  expect(clearCameraArm(among(wall(-50, -50, 50, 50)), pivot, wanted).arm).toBe(-1);
});
