import { IcosahedronGeometry, type Mesh, Sphere, SphereGeometry, Triangle, Vector3 } from 'three';

/** In the mesh's own units. */
const SKIN = 0.045;
/** Of an icosahedron's corner radius: a little less than the ball inside it. */
const INNER_SHARE = 0.78;

const local = new Vector3();
const nearest = new Vector3();
const face = new Triangle();

/** Whether a point without a contact, as a blast's, lies in or on a weak point. */
export function weakPointContains(mesh: Mesh, point: Vector3 | undefined): boolean {
  if (!point) return false;
  const { geometry } = mesh;
  if (!geometry.boundingSphere) geometry.computeBoundingSphere();
  const { center, radius } = geometry.boundingSphere ?? new Sphere();
  mesh.worldToLocal(local.copy(point));
  if (local.distanceTo(center) > radius + SKIN) return false;
  if (geometry instanceof SphereGeometry) return local.length() < 1 + SKIN;
  if (geometry instanceof IcosahedronGeometry && local.length() < INNER_SHARE * radius) return true;

  const places = geometry.getAttribute('position');
  const vertex = (corner: number) => geometry.index?.getX(corner) ?? corner;
  for (let corner = 0; corner < (geometry.index ?? places).count; corner += 3) {
    face.setFromAttributeAndIndices(places, vertex(corner), vertex(corner + 1), vertex(corner + 2));
    if (face.closestPointToPoint(local, nearest).distanceTo(local) <= SKIN) return true;
  }
  return false;
}
