import type { BufferGeometry } from 'three';
import { getOrMake } from '../../math/maps';
import type { Point3, Triple } from '../../math/vectors';

/** The solid that a closed convex mesh encloses: every corner once, and its triangles. */
interface GeometryHull {
  readonly vertices: readonly Readonly<Triple>[];
  readonly faces: readonly Readonly<Triple>[];
}

/** Corners nearer to each other than this are one, in the lengths of the geometry. */
const GRAIN = 1e-6;

const hulls = new WeakMap<BufferGeometry, GeometryHull>();

export function geometryHull(geometry: BufferGeometry): GeometryHull {
  return getOrMake(hulls, geometry, () => weldCorners(geometry));
}

/** m³ of the hull at a scale. */
export function hullVolume({ vertices, faces }: GeometryHull, scale: Point3): number {
  let sum = 0;
  for (const face of faces) {
    const [[ax, ay, az], [bx, by, bz], [cx, cy, cz]] = face.map((corner) => vertices[corner]) as [
      Triple,
      Triple,
      Triple,
    ];
    sum += ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx);
  }
  return Math.abs(sum / 6) * scale.x * scale.y * scale.z;
}

function weldCorners(geometry: BufferGeometry): GeometryHull {
  const positions = geometry.getAttribute('position');
  const { index } = geometry;
  const known = new Map<string, number>();
  const vertices: Triple[] = [];
  const welded = Array.from({ length: positions.count }, (_, corner) => {
    const place: Triple = [positions.getX(corner), positions.getY(corner), positions.getZ(corner)];
    const key = place.map((value) => Math.round(value / GRAIN)).join();
    return getOrMake(known, key, () => vertices.push(place) - 1);
  });
  const faces: Triple[] = [];
  for (let corner = 0; corner + 2 < (index ?? positions).count; corner += 3) {
    const [a, b, c] = [corner, corner + 1, corner + 2].map((at) => welded[index ? index.getX(at) : at]) as Triple;
    if (a !== b && b !== c && c !== a) faces.push([a, b, c]);
  }
  return { vertices, faces };
}
