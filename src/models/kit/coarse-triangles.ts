import { BufferAttribute, type BufferGeometry, type Camera, type Mesh, Vector3 } from 'three';
import { getOrMake } from '../../math/maps';

/** From side to side of a form. */
const CELLS = 28;
/** Of half the picture's height: a smaller cell is hardly a few pixels. */
const SMALL_CELL = 0.01;

const coarseIndices = new WeakMap<BufferGeometry, BufferAttribute>();
const place = new Vector3();

/**
 * Draws a mesh with a third of its triangles where it is small. Only the renderer ever meets them. It suits flat shading,
 * which needs no normals. `width` is the form's greatest side in the world, m.
 */
export function drawCoarselyAfar(mesh: Mesh, width: number): void {
  const { geometry } = mesh;
  const fine = geometry.index;
  if (!fine) return;
  const coarse = getOrMake(coarseIndices, geometry, () => coarseIndex(geometry, fine));
  const choose = (camera: Camera): void => {
    const away = place.setFromMatrixPosition(mesh.matrixWorld).distanceTo(camera.position);
    const isSmall = (width / CELLS) * camera.projectionMatrix.elements[5]! < SMALL_CELL * away;
    geometry.setIndex(isSmall ? coarse : fine);
  };
  mesh.onBeforeRender = (_renderer, _scene, camera) => choose(camera);
  mesh.onBeforeShadow = (_renderer, _scene, camera) => choose(camera);
  mesh.onAfterRender = mesh.onAfterShadow = () => {
    geometry.setIndex(fine);
  };
}

/** Of all vertices within a cell that follow the same bone one is left, and with it the triangles that keep three corners. */
function coarseIndex(geometry: BufferGeometry, fine: BufferAttribute): BufferAttribute {
  const places = geometry.getAttribute('position');
  const bones = geometry.getAttribute('skinIndex');
  geometry.computeBoundingBox();
  const cell = Math.max(...geometry.boundingBox!.getSize(place)) / CELLS;
  const first = new Map<string, number>();
  const standIns = Array.from({ length: places.count }, (_, vertex) => {
    const { x, y, z } = place.fromBufferAttribute(places, vertex).divideScalar(cell).round();
    const key = [x, y, z, bones?.getX(vertex)].join();
    return getOrMake(first, key, () => vertex);
  });
  const triangles = new Map<string, number[]>();
  for (let at = 0; at < fine.count; at += 3) {
    const corners = [0, 1, 2].map((corner) => standIns[fine.getX(at + corner)]!);
    if (new Set(corners).size === 3) triangles.set([...corners].sort().join(), corners);
  }
  return new BufferAttribute(new Uint32Array([...triangles.values()].flat()), 1);
}
