import {
  type BufferAttribute,
  Group,
  type InstancedBufferGeometry,
  type Mesh,
  PerspectiveCamera,
  Raycaster,
  Spherical,
  Vector3,
} from 'three';
import { expect, test } from 'vitest';
import { createFarView, FarLife, FINISH } from '../../../src/worlds/cell-creatures';
import { addBackdrop } from '../../../src/worlds/cell-world/view/backdrop';
import { numbersOnCard } from '../../play/drawn-things';
import { expectPicture, INK } from '../../play/picture';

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

test('the giants of the sky float where they should', async () => {
  const { root } = addBackdrop(new Group(), { value: 0 });
  const { fromAndRadius: places, tint } = (root.children[1] as Mesh).geometry.attributes as Record<
    string,
    BufferAttribute
  >;
  // All round the horizon, and up to the zenith.
  const sky = Array.from({ length: 18 }, () => new Array<string>(72).fill(' '));
  for (let bead = 0; bead < places!.count; bead++) {
    const { theta, phi } = new Spherical().setFromVector3(new Vector3().fromBufferAttribute(places!, bead));
    const row = sky[Math.floor((36 * phi) / Math.PI)];
    const light = (0.3 * tint!.getX(bead) + 0.6 * tint!.getY(bead) + 0.1 * tint!.getZ(bead)) * tint!.getW(bead);
    if (row) row[Math.floor((36 * theta) / Math.PI) + 36] = INK[Math.floor(light * INK.length)]!;
  }
  await expectPicture('cells/sky', sky.map((row) => row.join('').trimEnd()).join('\n'), 12);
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
