import {
  type BufferAttribute,
  type InstancedBufferGeometry,
  type Mesh,
  PerspectiveCamera,
  Raycaster,
  Vector3,
} from 'three';
import { expect, test } from 'vitest';
import { createFarView, FarLife, FINISH } from '../../../src/worlds/cell-creatures';
import { numbersOnCard } from '../../play/drawn-things';

test('a giant of the sky is one ball of its parts', () => {
  const life = new FarLife(1);
  const middle = new Vector3(1, 2, 2);
  life.colony(middle, 0.5, 0xffffff, 0xffffff);
  life.pollen(middle, 0.5, 0xffffff, 0xffffff);
  expect(life.beads.length).toBeGreaterThan(200);
  expect(
    Math.max(...life.beads.map(({ from, to }) => Math.max(from.distanceTo(middle), to.distanceTo(middle)))),
  ).toBeLessThan(0.6);
});

test('of the far things, those come into the picture that the camera looks at', () => {
  const life = new FarLife(1);
  const ways = [new Vector3(0, 0, -1), new Vector3(0, 0, 1)];
  for (const way of ways) life.ball(way, 0.05, 0xffffff, FINISH.glass);
  const view = createFarView({ glsl: '', uniforms: { time: { value: 0 }, toLight: { value: ways[0]! } } }, life.beads);
  const [sky, giants] = view.root.children as Mesh[];
  view.root.updateMatrixWorld(true);
  // From within, where the camera always is.
  expect(new Raycaster(new Vector3(), ways[0]).intersectObject(sky!)).toHaveLength(1);
  const camera = new PerspectiveCamera(62, 2);
  for (const way of ways) {
    camera.position.set(30, 20, 10);
    camera.lookAt(way.clone().add(camera.position));
    camera.updateMatrixWorld();
    view.show(camera);
    const geometry = giants!.geometry as InstancedBufferGeometry;
    const place = new Vector3().fromArray(numbersOnCard(geometry.getAttribute('fromAndRadius') as BufferAttribute));
    expect([geometry.instanceCount, place.angleTo(way)]).toEqual([1, 0]);
  }
});
