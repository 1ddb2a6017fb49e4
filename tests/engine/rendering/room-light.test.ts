import { Mesh, MeshStandardMaterial, PMREMGenerator, Scene, SphereGeometry } from 'three';
import { test, vi } from 'vitest';
import { RoomLight } from '../../../src/engine/rendering/room-light';
import { createSurfaceStage } from '../../../src/engine/runtime/frame/drawing/surface-stage';
import { fakeHost } from '../../play/fake-host';
import { FrameDrawer } from '../../play/software-gl/frame-drawer';

/** Of each side of the environment map: all 256 would take the processor half a minute. */
const TEXELS = 64;

test('metal out on the map shines on all sides, the smoother the clearer', async () => {
  const maker = PMREMGenerator.prototype as unknown as { _cubeSize: number; _setSize(): void };
  vi.spyOn(maker, '_setSize').mockImplementation(function (this: typeof maker) {
    this._cubeSize = TEXELS;
  });
  const drawer = new FrameDrawer();
  const host = { ...fakeHost(), createEnvironment: () => new RoomLight(drawer.renderer) };
  const { scene, camera, environment } = createSurfaceStage(host, drawer.renderer, new Scene());
  environment!.draw();
  for (const [index, roughness] of [0.1, 0.4, 0.8].entries()) {
    const ball = new Mesh(new SphereGeometry(1, 32, 16), new MeshStandardMaterial({ metalness: 1, roughness }));
    ball.position.x = 2.2 * (index - 1);
    scene.add(ball);
  }
  camera.position.set(0, 0.8, 3);
  camera.lookAt(0, 0, 0);
  await drawer.expectFrame('metal', scene, camera, 2);
});
