import { Box3, type Object3D, Sphere, Vector3 } from 'three';

/** For what sways or is thrown out, m. */
const MARGIN = 3;

const box = new Box3();
const ball = new Sphere();
const middle = new Vector3();

/** Leaves out of a frame what stands behind the planet: the camera's frustum takes in the far side too. */
export class BeyondHorizon {
  private readonly things: readonly { readonly node: Object3D; readonly reach: number }[];

  /** The nodes may move, but not grow. */
  constructor(nodes: readonly Object3D[]) {
    this.things = nodes.map((node) => {
      node.updateWorldMatrix(true, true);
      box.setFromObject(node).getCenter(middle);
      const toMiddle = middle.distanceTo(ball.center.setFromMatrixPosition(node.matrixWorld));
      return { node, reach: toMiddle + middle.distanceTo(box.max) + MARGIN };
    });
  }

  /** Once a frame, when everything has its place. */
  hide(hide: (node: Object3D) => void, isBehindPlanet: (ball: Sphere) => boolean): void {
    for (const { node, reach } of this.things) {
      ball.center.setFromMatrixPosition(node.matrixWorld);
      ball.radius = reach;
      if (isBehindPlanet(ball)) hide(node);
    }
  }
}
