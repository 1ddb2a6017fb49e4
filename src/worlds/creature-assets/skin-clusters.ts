import { Box3, type BufferGeometry, Vector3 } from 'three';
import { fileUnder, getOrMake } from '../../math/maps';

/** A few neighbouring triangles that mostly follow one bone. */
export interface SkinCluster {
  /** Three vertices for each triangle. */
  readonly corners: Uint32Array;
  readonly vertices: Uint32Array;
  /**
   * For each bone that pulls on the cluster, the rest box of the vertices it pulls. A skinned vertex is a blend of its
   * bones' images of it, so it never leaves the bounds of these boxes' images.
   */
  readonly boxes: readonly { bone: number; centre: Vector3; half: Vector3 }[];
}

const MOST_TRIANGLES = 48;

const clustersOfGeometry = new WeakMap<BufferGeometry, SkinCluster[]>();

/** Sorted once for each geometry; all rigs of a model share it. */
export function skinClustersOf(geometry: BufferGeometry): SkinCluster[] {
  return getOrMake(clustersOfGeometry, geometry, () => sortIntoClusters(geometry));
}

function sortIntoClusters(geometry: BufferGeometry): SkinCluster[] {
  const { index } = geometry;
  const position = geometry.getAttribute('position');
  const joints = geometry.getAttribute('skinIndex');
  const byBone = new Map<number, Triangle[]>();
  for (let at = 0; at + 2 < (index ?? position).count; at += 3) {
    const corners = [at, at + 1, at + 2].map((corner) => index?.getX(corner) ?? corner);
    const bone = joints.getX(corners[0]!);
    fileUnder(byBone, bone, { corners, place: new Vector3().fromBufferAttribute(position, corners[0]!) });
  }
  return [...byBone.values()].flatMap(halved).map((triangles) => clusterOf(geometry, triangles));
}

interface Triangle {
  corners: number[];
  place: Vector3;
}

/** Cuts across the longest side until the parts are small. */
function halved(triangles: Triangle[]): Triangle[][] {
  if (triangles.length <= MOST_TRIANGLES) return [triangles];
  const { x, y, z } = new Box3().setFromPoints(triangles.map(({ place }) => place)).getSize(new Vector3());
  const axis = x >= y && x >= z ? 'x' : y >= z ? 'y' : 'z';
  triangles.sort((a, b) => a.place[axis] - b.place[axis]);
  const middle = triangles.length >> 1;
  return [...halved(triangles.slice(0, middle)), ...halved(triangles.slice(middle))];
}

function clusterOf(geometry: BufferGeometry, triangles: readonly Triangle[]): SkinCluster {
  const corners = Uint32Array.from(triangles.flatMap((triangle) => triangle.corners));
  const vertices = Uint32Array.from(new Set(corners));
  const boxOfBone = new Map<number, Box3>();
  const place = new Vector3();
  for (const vertex of vertices) {
    place.fromBufferAttribute(geometry.getAttribute('position'), vertex);
    for (let slot = 0; slot < 4; slot++) {
      if (geometry.getAttribute('skinWeight').getComponent(vertex, slot) === 0) continue;
      const bone = geometry.getAttribute('skinIndex').getComponent(vertex, slot);
      getOrMake(boxOfBone, bone, () => new Box3()).expandByPoint(place);
    }
  }
  const boxes = [...boxOfBone].map(([bone, box]) => {
    return { bone, centre: box.getCenter(new Vector3()), half: box.getSize(new Vector3()).multiplyScalar(0.5) };
  });
  return { corners, vertices, boxes };
}
