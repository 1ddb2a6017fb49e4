import { Box3, BufferAttribute, BufferGeometry, type Material, type Matrix4, Mesh, Vector3 } from 'three';

/** The triangles that a geometry draws, where `toWorld` puts them; a geometry of its own, without an index. */
export function worldTriangles(source: BufferGeometry, toWorld: Matrix4): BufferGeometry {
  const { index, drawRange } = source;
  const corners = Math.min(drawRange.count, (index ?? source.getAttribute('position')).count);
  const geometry = new BufferGeometry();
  for (const name of ['position', 'normal']) {
    const { array } = source.getAttribute(name);
    const copy = new Float32Array(3 * corners);
    for (let corner = 0; corner < corners; corner++) {
      const from = 3 * (index ? index.getX(corner) : corner);
      for (let axis = 0; axis < 3; axis++) copy[3 * corner + axis] = array[from + axis]!;
    }
    geometry.setAttribute(name, new BufferAttribute(copy, 3));
  }
  return geometry.applyMatrix4(toWorld);
}

/**
 * A mesh for the debris pool, which takes a piece's scale as its size: the geometry, given in the world, is centred and
 * squeezed into a unit box. The pool frees the geometry; the material stays its first owner's.
 */
export function pieceOf(
  geometry: BufferGeometry,
  material: Material | Material[],
  owner: string,
  leastSize: number,
): Mesh {
  geometry.computeBoundingBox();
  const box = geometry.boundingBox ?? new Box3();
  const piece = new Mesh(geometry, material);
  const { position, scale } = piece;
  box.getCenter(position);
  box.getSize(scale).max(new Vector3().setScalar(leastSize));
  geometry.translate(-position.x, -position.y, -position.z).scale(1 / scale.x, 1 / scale.y, 1 / scale.z);
  geometry.userData.tmp = true;
  piece.userData.actorFragment = owner;
  return piece;
}
