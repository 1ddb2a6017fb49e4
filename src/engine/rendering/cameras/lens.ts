import type { PerspectiveCamera } from 'three';

/** Field of view from top to bottom in degrees, and the reach in m. */
export function setLens(camera: PerspectiveCamera, fov: number, near: number, far: number): void {
  if (camera.fov === fov && camera.near === near && camera.far === far) return;
  Object.assign(camera, { fov, near, far });
  camera.updateProjectionMatrix();
}
