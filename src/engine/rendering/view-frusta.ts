import { type Camera, type DirectionalLight, Frustum, Matrix4, Plane } from 'three';

const combined = new Matrix4();
/** All of space lies behind its first plane. */
const NOWHERE = new Frustum(new Plane(undefined, -Infinity));

/** What the camera sees, and what can throw a shadow into its frame. */
export class ViewFrusta {
  readonly view = new Frustum();
  readonly shadow = new Frustum();

  /** Once a frame, when camera and sun have their places. A scene without a sun has no shadows but those in view. */
  update(camera: Camera, sun?: DirectionalLight): void {
    camera.updateMatrixWorld();
    this.view.setFromProjectionMatrix(combined.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse));
    this.shadow.copy(sun ? shadowFrustum(sun) : this.view);
  }
}

function shadowFrustum(sun: DirectionalLight): Frustum {
  const { shadow } = sun;
  sun.updateMatrixWorld();
  sun.target.updateMatrixWorld();
  shadow.updateMatrices(sun);
  return sun.castShadow && (shadow.autoUpdate || shadow.needsUpdate) ? shadow.getFrustum() : NOWHERE;
}

/** The two frusta, for whoever only reads them. */
export type Frusta = Pick<ViewFrusta, 'view' | 'shadow'>;
