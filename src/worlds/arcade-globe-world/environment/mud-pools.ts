import { BufferAttribute, DoubleSide, Mesh, type MeshLambertMaterial, RingGeometry, Vector3 } from 'three';
import type { Puddle } from '../../../engine/contracts/flat-terrain';
import { type MapSpace, mudSurfaceMaterial, type OriginalWorldChart } from '../../../engine/library';
import { POOL_LIFT } from '../ground/globe-surface';

const CORNERS = 32;
/** One span from the middle to the rim would sag under the bank. */
const RINGS = 4;

/** A pool as it is drawn; what the tank feels in it comes from the surface. */
export function createMudPool(
  { x, z, rx, rz, level, kind }: Readonly<Puddle>,
  chart: OriginalWorldChart,
  space: MapSpace,
): Mesh<RingGeometry, MeshLambertMaterial> {
  const geometry = new RingGeometry(0, 1, CORNERS, RINGS).rotateX(-Math.PI / 2);
  const positions = geometry.getAttribute('position');
  const across = new Float32Array(positions.count);
  const point = new Vector3();
  for (let vertex = 0; vertex < positions.count; vertex++) {
    across[vertex] = point.fromBufferAttribute(positions, vertex).length();
    chart.point(x + point.x * rx, z + point.z * rz, level + POOL_LIFT, point).toArray(positions.array, 3 * vertex);
  }
  geometry.setAttribute('mudAcross', new BufferAttribute(across, 1));
  geometry.computeVertexNormals();
  geometry.computeBoundingSphere();
  const material = mudSurfaceMaterial(kind, space);
  material.setValues({ side: DoubleSide, forceSinglePass: true });
  const pool = new Mesh(geometry, material);
  pool.name = `source-${kind}-pool`;
  // Before everything else that is see-through: smoke lies over it.
  pool.renderOrder = -2;
  pool.receiveShadow = true;
  pool.userData.projectilePassThrough = true;
  return pool;
}
