import { type Object3D, PointLight } from 'three';

/** One dark lamp for each of the live scene's: with another number of lights, every shader would be compiled anew. */
export function addDarkLamps(live: Object3D, copy: Object3D): void {
  live.traverseVisible((node) => {
    if (node instanceof PointLight) copy.add(new PointLight(node.color, 0));
  });
}
