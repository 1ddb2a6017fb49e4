import { Box3, type Mesh, type Object3D, type Vector3 } from 'three';
import { visitVertices } from '../../../models/kit/mesh-vertices';
import type { TankRig } from '../../../models/tanks/tank-rig';

/** Calls `visit` with every vertex of every instance, in an object's frame and in one reused vector. */
function visitInFrame(object: Object3D, meshes: readonly Mesh[], visit: (vertex: Vector3) => void): void {
  object.updateWorldMatrix(true, true);
  visitVertices(meshes, visit, object.matrixWorld.clone().invert());
}

export function meshBoundsInFrame(object: Object3D, meshes: readonly Mesh[]): Box3 {
  const bounds = new Box3();
  visitInFrame(object, meshes, (vertex) => bounds.expandByPoint(vertex));
  return bounds;
}

/** For each track, in the world: the vertices of belt and links that lie no higher than `top` m in the tank's frame. */
export function soleVertices({ g, trackBelts }: TankRig, top: number): Vector3[][] {
  return trackBelts.map(({ belt, batch }) => verticesBelow(g, batch ? [belt, batch.mesh] : [belt], top));
}

export function verticesBelow(object: Object3D, meshes: readonly Mesh[], top: number): Vector3[] {
  const low: Vector3[] = [];
  visitInFrame(object, meshes, (vertex) => {
    if (vertex.y <= top) low.push(vertex.clone().applyMatrix4(object.matrixWorld));
  });
  return low;
}
