import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { ShotOrbit } from '../../../../src/engine/rendering/cameras/shot-orbit';

const FRAME = 1 / 60;
const round = new Vector3(0, 50, 0);
const ahead = new Vector3(0, 0, 60);

const watch = (orbit: ShotOrbit, seconds: number, manual = false): void => {
  for (let time = 0; time < seconds - 1e-9; time += FRAME) orbit.update(FRAME, { manual });
};

test('starts behind the round, is turned and zoomed by hand, and goes back to a slow sway', () => {
  const orbit = new ShotOrbit();
  const camera = orbit.position(round, ahead, new Vector3());
  expect(camera.z).toBeLessThan(-8);
  expect(camera.distanceTo(round)).toBeCloseTo(9);

  orbit.drag(100, 1000);
  orbit.zoom(20);
  watch(orbit, 1.5);
  expect(orbit.state()).toMatchObject({ targetYaw: -0.8, targetPitch: -0.3, targetDistance: 24, auto: false });
  expect(orbit.yaw).toBeCloseTo(-0.8, 2);
  watch(orbit, 6);
  expect(orbit.auto).toBe(true);
  expect(Math.abs(orbit.yaw)).toBeLessThan(0.29);
  orbit.beginFlight();
  expect(orbit.distance).toBeCloseTo(24, 1);

  orbit.yaw = 6;
  orbit.cycle();
  expect(orbit.targetYaw - 6).toBeCloseTo(0.88, 2);
  watch(orbit, 9, true);
  expect(orbit.auto).toBe(false);
  orbit.drag(Number.NaN, 0);
  orbit.update(-1);
  expect(orbit.state().manualHold).toBe(0);
});

test('whoever takes the view over finds it where it was', () => {
  const orbit = new ShotOrbit();
  watch(orbit, 4);
  const { yaw } = orbit;
  expect(Math.abs(yaw)).toBeGreaterThan(0.05);
  watch(orbit, 1, true);
  expect(orbit.yaw).toBeCloseTo(yaw, 2);
});

test.each([
  ['climbs', 40],
  ['flies level', 0],
  ['falls', -40],
])('looks after a round that %s', (_, rise) => {
  const velocity = new Vector3(30, rise, -30);
  const camera = new ShotOrbit().position(round, velocity, new Vector3());
  expect(round.clone().sub(camera).angleTo(velocity)).toBeLessThan(0.5);
});

test('turns with the flight no faster than the eye can follow, and keeps its heading at the top of the arc', () => {
  const orbit = new ShotOrbit();
  const camera = new Vector3();
  orbit.position(round, ahead, camera, FRAME);
  orbit.position(round, new Vector3(60, 0, 0), camera, FRAME);
  expect(orbit.flightHeading).toBeCloseTo(0.1);
  orbit.position(round, new Vector3(0, 60, 0), camera, FRAME);
  expect(orbit.flightHeading).toBeCloseTo(0.1);
});

test('an obstacle shortens the arm at once; it grows back slowly', () => {
  const orbit = new ShotOrbit();
  const at = (length: number): Vector3 => new Vector3(0, 50, -length);
  orbit.capture(round, at(9), FRAME);
  const blocked = at(2);
  orbit.capture(round, blocked, FRAME);
  expect(blocked.distanceTo(round)).toBe(2);
  const arms = [0.1, 0.5].map((seconds) => {
    const fresh = new ShotOrbit();
    fresh.capture(round, at(2), FRAME);
    const camera = new Vector3();
    for (let frame = 0; frame < seconds * 60; frame++) fresh.capture(round, camera.copy(at(9)), FRAME);
    return camera.distanceTo(round);
  });
  expect(arms).toEqual([expect.closeTo(5.5, 1), expect.closeTo(8.8, 1)]);
});

test('frames the blast from the side that it was looking from', () => {
  const orbit = new ShotOrbit();
  const camera = orbit.position(round, ahead, new Vector3());
  const first = orbit.impactPosition(round, ahead, 42, 0, new Vector3());
  expect(first.distanceTo(camera)).toBeCloseTo(0);
  const last = new Vector3();
  for (let frame = 0; frame < 120; frame++) orbit.impactPosition(round, ahead, 42, FRAME, last);
  expect(last.toArray()).toEqual([expect.closeTo(0), expect.closeTo(50 + 31.5, 0), expect.closeTo(-63, 0)]);

  orbit.beginFlight();
  const next = orbit.position(round, new Vector3(60, 0, 0), new Vector3());
  expect(orbit.impactPosition(round, ahead, 42, 0, new Vector3()).distanceTo(next)).toBeCloseTo(0);
});
