import { type BufferGeometry, Vector3 } from 'three';
import { ConvexGeometry } from 'three/addons/geometries/ConvexGeometry.js';
import { geometryHull } from '../../../models/kit/geometry-hull';
import { centroidOf } from '../../../models/kit/mesh-vertices';
import type { ColliderDescriptor, ColliderSolid } from '../surface/colliders/collider-descriptor';
import { colliderShape } from '../surface/colliders/collider-shapes';

function convexSolid(geometry: BufferGeometry): ColliderSolid {
  const { vertices, faces } = geometryHull(geometry);
  return { type: 'convex', vertices: vertices.map((corner) => new Vector3(...corner)), faces };
}

/** The hull of some points, to draw and to collide with. Both stand at the points' centroid. */
export function convexDescriptor(points: readonly Vector3[], id: string, ownerId: string) {
  const position = centroidOf(points);
  const geometry = new ConvexGeometry(points.map((point) => point.clone().sub(position)));
  const descriptor: ColliderDescriptor = {
    id,
    ownerId,
    position,
    quaternion: [0, 0, 0, 1],
    ...convexSolid(geometry),
    enabled: true,
  };
  return { geometry, position, descriptor };
}

export function convexShapeFromGeometry(geometry: BufferGeometry) {
  return colliderShape(convexSolid(geometry));
}

/** Rounds off the shading of separate triangles: all corners at one place get the same normal. */
export function smoothNormalsByPosition<Geometry extends BufferGeometry>(geometry: Geometry): Geometry {
  const positions = geometry.getAttribute('position');
  const normals = geometry.getAttribute('normal');
  const corner = new Vector3();
  const sums = new Map<string, Vector3>();
  const shared = Array.from({ length: positions.count }, (_, index) => {
    const key = corner.fromBufferAttribute(positions, index).toArray().join();
    const sum = sums.get(key) ?? new Vector3();
    sums.set(key, sum);
    return sum.add(corner.fromBufferAttribute(normals, index));
  });
  for (const [index, sum] of shared.entries()) normals.setXYZ(index, ...sum.normalize().toArray());
  normals.needsUpdate = true;
  return geometry;
}
