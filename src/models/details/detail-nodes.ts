import { type Object3D, Vector3 } from 'three';

/** Every node that is drawn only from near by; held weakly, so that dropped models need no word to this list. */
const detailNodes = new Set<WeakRef<Object3D>>();
const place = new Vector3();

/** From now on the node is shown and hidden by `showDetailsWithin`. */
export function noteDetailNode(node: Object3D): void {
  detailNodes.add(new WeakRef(node));
}

/** Marks a small part of a tank: it is drawn from near by only, and rounds pass it. */
export function markTankDetail(node: Object3D): void {
  node.userData.tankDetail = true;
  noteDetailNode(node);
}

/**
 * Shows the details under the root that lie closer to the point than the range (m), and hides the others. Goes by where
 * their parents were in the last frame: what isn't drawn keeps no place of its own.
 */
export function showDetailsWithin(root: Object3D, point: Vector3, range: number): void {
  for (const reference of detailNodes) {
    const node = reference.deref();
    if (!node) detailNodes.delete(reference);
    else if (isUnder(root, node)) {
      place.copy(node.position).applyMatrix4((node.parent ?? root).matrixWorld);
      node.visible = place.distanceToSquared(point) < range * range;
    }
  }
}

function isUnder(root: Object3D, node: Object3D): boolean {
  let ancestor: Object3D | null = node;
  while (ancestor && ancestor !== root) ancestor = ancestor.parent;
  return ancestor === root;
}
