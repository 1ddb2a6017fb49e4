import { DataTexture, Mesh, MeshLambertMaterial, PerspectiveCamera, Scene, Texture, Vector3 } from 'three';
import { test } from 'vitest';
import { smoothed } from '../../../../src/models/kit/smooth-texture';
import { faunaShapes } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-bodies';
import { FAUNA_KINDS } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-kinds';
import { FaunaRig } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-rig';
import { Firmament } from '../../../../src/worlds/cell-planet-world/shell/view/firmament';
import { CellPanorama } from '../../../../src/worlds/cell-planet-world/shell/view/panorama';
import { PLANT_FORMS } from '../../../../src/worlds/cell-planet-world/shell/view/undergrowth/plant-forms';
import { expectLook } from '../../../play/picture';
import { FrameDrawer } from '../../../play/software-gl/frame-drawer';

test.each(FAUNA_KINDS)('the $kind looks as it should', async ({ kind }) => {
  await expectLook(`planet/${kind}`, new FaunaRig(kind, faunaShapes(1)).root);
});

test.each(Object.entries(PLANT_FORMS))('%s look as they should', async (name, form) => {
  await expectLook(`planet/${name}`, new Mesh(form(false), new MeshLambertMaterial({ vertexColors: true })));
});

test('the sky shows giants, clouds and the light of the sun', async () => {
  const supplies = { loadTexture: () => ({ texture: new Texture(), loaded: Promise.resolve(false) }) };
  const outside = { clock: { isRunning: true }, physics: { elapsed: 0 }, ctx: { supplies } };
  const { texture } = new CellPanorama({ ...outside, scene: new Scene(), compact: true });
  // The page fetches its clouds: here white ones stand side by side in the blue.
  const columns = Array.from({ length: 16 }, (_, column) => (column % 2 ? [250, 245, 235, 255] : [90, 140, 220, 255]));
  const clouds = smoothed(new DataTexture(new Uint8Array(columns.flat()), 16, 1));
  const scene = new Scene();
  const camera = new PerspectiveCamera(62, 16 / 9);
  camera.position.set(0, 226, 0);
  camera.lookAt(-35, 240, -20);
  camera.updateMatrixWorld();
  new Firmament(scene, 220, texture, clouds).update(camera, new Vector3(-0.43, 0.8, 0.43).normalize(), 0);
  await new FrameDrawer().expectFrame('planet-sky', scene, camera);
});
