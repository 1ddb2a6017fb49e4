/*
 * Plays one followed round through the shot camera in steps of 1/60 s, from flight through impact
 * to idle. The fake world is plain data that the test changes under the camera: it moves the
 * round, empties `shots` to end the flight and finally kills the player. In each step `update`
 * runs before `render`, and a `render` that returns false means the camera is no longer the
 * round's.
 */
import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { type FollowedRound, WorldShotCamera } from '../../../src/worlds/world-shot-camera';

test('the camera flies with the round, shows its impact for a moment and goes back to the tank', () => {
  const round: FollowedRound = { p: new Vector3(0, 40, 0), v: new Vector3(60, 0, 0), R: 22, ammo: { id: 'lob' } };
  const shots: FollowedRound[] = [round];
  const states: boolean[] = [];
  const world = {
    player: { alive: true },
    physics: { cameraFraction: () => 1 },
    ctx: { followEnabled: () => true, followState: (on: boolean) => states.push(on) },
    shots,
  };
  const view = new WorldShotCamera(world);
  const camera = new PerspectiveCamera(20);
  // As a planet leaves it.
  camera.up.set(0, 0, 1);
  expect(view.render(camera)).toBe(false);
  view.begin(round);
  const phases = new Set<unknown>();
  for (let step = 0; step < 180; step++) {
    if (step === 30) {
      const before = camera.position.clone();
      const right = new Vector3(1, 0, 0).applyQuaternion(camera.quaternion);
      view.drag(200, 0);
      // Without `update` the round stands still, so these frames only let the camera settle after
      // the drag.
      for (let frame = 0; frame < 30; frame++) view.render(camera);
      // With the pointer, and not over the round.
      expect(camera.position.clone().sub(before).dot(right)).toBeGreaterThan(3);
      const after = (turn: () => void): Vector3 => {
        turn();
        for (let frame = 0; frame < 30; frame++) view.render(camera);
        return camera.position.clone();
      };
      // The zooms run in order on one view: `far` starts from where `near` ended, and the later
      // `cycle` starts from `far`.
      const [near, far] = [-4, 4].map((notches) => after(() => view.zoom(notches)));
      expect(far!.distanceTo(round.p) - near!.distanceTo(round.p)).toBeGreaterThan(2);
      expect(after(() => view.cycle()).distanceTo(far!)).toBeGreaterThan(2);
    }
    // One unit per step matches the velocity, 60 / 60. Steps 60 to 110 then make 51 updates
    // without the round, which is 0.85 s.
    if (step === 60) shots.length = 0;
    else if (step < 60) round.p.x += 1;
    view.update(1 / 60);
    phases.add(view.state().phase);
    const isShown = view.render(camera);
    if (!isShown) {
      // 0.85 s after the round was gone.
      expect(step).toBe(110);
      break;
    }
    const gaze = camera.getWorldDirection(new Vector3());
    const toRound = round.p.clone().sub(camera.position);
    expect(gaze.angleTo(toRound)).toBeLessThan(0.15);
    expect(toRound.length()).toBeLessThan(45);
    expect(camera.fov, 'without the zoom of the sight').toBeGreaterThan(45);
    expect(new Vector3(1, 0, 0).applyQuaternion(camera.quaternion).y, 'level').toBeCloseTo(0);
    if (step > 90) expect(toRound.dot(round.v), 'from where it came').toBeGreaterThan(0);
  }
  // A Set keeps the order of insertion, so this proves the order of the phases too.
  expect([...phases]).toEqual(['flight', 'impact', 'idle']);
  expect(states.at(-1)).toBe(false);
  view.begin(round);
  // The `cycle` in the first flight had moved the preset on; `begin` must undo that.
  expect(view.state().preset, 'from behind, like every flight').toBe(0);
  world.player.alive = false;
  view.update(1 / 60);
  expect(view.state()).toMatchObject({ phase: 'idle', projectile: undefined });
});
