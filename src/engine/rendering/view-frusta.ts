import { type Camera, type DirectionalLight, Frustum, Matrix4 } from 'three';

const combined = new Matrix4();

/** What the camera sees, and what can throw a shadow into its frame. */
export class ViewFrusta {
  readonly view = new Frustum();
  readonly shadow = new Frustum();

  /** Once a frame, when camera and sun have their places. A scene without a sun has no shadows but those in view. */
  update(camera: Camera, sun?: DirectionalLight): void {
    camera.updateMatrixWorld();
    this.view.setFromProjectionMatrix(combined.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse));
    sun?.updateMatrixWorld();
    sun?.target.updateMatrixWorld();
    sun?.shadow.updateMatrices(sun);
    this.shadow.copy(sun?.shadow.getFrustum() ?? this.view);
  }
}

/** The two frusta, for whoever only reads them. */
export type Frusta = Pick<ViewFrusta, 'view' | 'shadow'>;
