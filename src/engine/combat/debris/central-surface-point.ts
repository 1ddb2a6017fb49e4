import { Box3, type Mesh, type Object3D, Vector3 } from 'three';

const a = new Vector3();
const b = new Vector3();
const c = new Vector3();

/** A point on an object's surface near its middle, to aim at; the middle itself of what has no surface. */
export function centralSurfacePoint(object: Object3D): Vector3 {
  object.updateWorldMatrix(true, true);
  const centre = new Box3().setFromObject(object).getCenter(new Vector3());
  const nearest = centre.clone();
  let shortest = Number.POSITIVE_INFINITY;
  object.traverseVisible((node) => {
    const mesh = node as Mesh;
    const positions = mesh.isMesh ? mesh.geometry.getAttribute('position') : undefined;
    if (!positions) return;
    const { index } = mesh.geometry;
    const corner = (at: number, out: Vector3): Vector3 =>
      mesh.getVertexPosition(index ? index.getX(at) : at, out).applyMatrix4(mesh.matrixWorld);
    for (let at = 0; at + 2 < (index?.count ?? positions.count); at += 3) {
      const middle = corner(at, a)
        .add(corner(at + 1, b))
        .add(corner(at + 2, c))
        .divideScalar(3);
      const away = middle.distanceToSquared(centre);
      if (away >= shortest) continue;
      shortest = away;
      nearest.copy(middle);
    }
  });
  return nearest;
}
