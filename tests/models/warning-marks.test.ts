/*
 * Draws two warning rings in a dark scene, one of them turned over, with half-transparent smoke
 * across part of the view, and compares the frame with a recorded one.
 */
import { Color, Mesh, MeshBasicMaterial, PerspectiveCamera, PlaneGeometry, Scene } from 'three';
import { test } from 'vitest';
import { ringOfCircles, warningMaterial } from '../../src/models/kit/warning-marks';
import { FrameDrawer } from '../play/software-gl/frame-drawer';

test('a warning ring keeps its colour in the dark, from above and below, and hides no smoke', async () => {
  // The fourth number is the opacity. Only the middle circle, at radius 4, has any, so the ring
  // fades out towards radius 2 and radius 5.
  const circles = [2, 4, 5].map((radius, circle) => ({ radius, tint: [1, 0.5, 0.1, circle === 1 ? 0.9 : 0] }));
  const [above, below] = [-6, 6].map((x) => {
    const ring = new Mesh(ringOfCircles(circles, 24), warningMaterial({ vertexColors: true }));
    ring.position.x = x;
    return ring;
  });
  // Half a turn about x shows the camera the underside of this ring.
  below!.rotation.x = Math.PI;
  const smoke = new Mesh(
    new PlaneGeometry(40, 9).rotateX(-Math.PI / 2),
    new MeshBasicMaterial({ color: 0x5577cc, transparent: true, opacity: 0.6, depthWrite: false }),
  );
  smoke.position.set(0, -1, 4);
  // It comes later, like all that rises.
  smoke.renderOrder = 1;
  const scene = new Scene().add(above!, below!, smoke);
  scene.background = new Color(0x101418);
  const camera = new PerspectiveCamera(30, 120 / 56, 1, 100);
  camera.position.set(0, 22, 10);
  camera.lookAt(0, 0, 0);
  camera.updateMatrixWorld();
  await new FrameDrawer().expectFrame('warning-rings', scene, camera, 2);
});
