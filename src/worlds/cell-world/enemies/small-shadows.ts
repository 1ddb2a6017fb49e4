import { Box3, type Object3D, Vector3 } from 'three';

/** m from corner to corner. The sun's shadow map has 0.3 m to a texel, and such a part lies in its body's shadow. */
const SMALL = 2.8;

/** Each kind of part that casts costs a draw call in the shadow pass. The world matrices must be fresh. */
export function dropSmallShadows(root: Object3D): void {
  const [box, size] = [new Box3(), new Vector3()];
  root.traverse((part) => {
    if (part.castShadow && box.setFromObject(part).getSize(size).length() < SMALL) part.castShadow = false;
  });
}
