import { BufferAttribute, type BufferGeometry, Color, SphereGeometry, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import type { Point3 } from '../../../math/vectors';
import type { HeightRecord } from '../geography/topography';
import { surfaceFrame } from './frames';
import type { PlanetGround } from './planet-ground';
import { squareGrid } from './square-grid';

export interface SphereSegments {
  widthSegments?: number;
  heightSegments?: number;
}

/** Where a cap lies, and its size in m. */
export interface CapOptions {
  normal?: Readonly<Point3>;
  forward?: Readonly<Point3>;
  half?: number;
  segments?: number;
}

const direction = new Vector3();
const vertex = new Vector3();
const colour = new Color();

/** The whole planet, in world coordinates. */
export function planetGeometry(
  ground: PlanetGround,
  paint: HeightRecord | null,
  { widthSegments = 256, heightSegments = 128 }: SphereSegments,
): BufferGeometry {
  const geometry = new SphereGeometry(1, widthSegments, heightSegments);
  drape(geometry, ground, paint);
  geometry.computeVertexNormals();
  // The sphere has two vertices for each point of one meridian, and a whole row for each pole.
  const side = widthSegments + 1;
  for (let row = 0; row <= heightSegments; row++) {
    const isPole = row === 0 || row === heightSegments;
    shareNormal(geometry, row * side, row * side + widthSegments, isPole ? 1 : widthSegments);
  }
  return geometry;
}

/**
 * A fine piece of ground to be drawn under the tank, in world coordinates. Vertex row × (segments + 1) + column lies
 * under the point of the tangent plane that is so many columns along `right` and rows along `forward` from its corner.
 */
export function capGeometry(
  ground: PlanetGround,
  paint: HeightRecord | null,
  { normal = UP, forward, half = 120, segments = 120 }: CapOptions,
): BufferGeometry {
  const frame = surfaceFrame(normal, forward);
  const side = segments + 1;
  const step = (2 * half) / segments;
  const positions = new Float32Array(3 * side * side);
  const normals = new Float32Array(positions.length);
  for (let index = 0; index < side * side; index++) {
    direction.copy(frame.up).multiplyScalar(ground.radius);
    direction.addScaledVector(frame.right, (index % side) * step - half);
    direction.addScaledVector(frame.forward, Math.floor(index / side) * step - half);
    direction.normalize().toArray(positions, 3 * index);
    ground.normalAt(direction, vertex).toArray(normals, 3 * index);
  }
  const geometry = squareGrid(segments);
  geometry.setAttribute('position', new BufferAttribute(positions, 3));
  geometry.setAttribute('normal', new BufferAttribute(normals, 3));
  drape(geometry, ground, paint);
  return geometry;
}

/** Takes every vertex for a direction, moves it onto the ground and paints it. */
function drape(geometry: BufferGeometry, ground: PlanetGround, paint: HeightRecord | null): void {
  const positions = geometry.getAttribute('position');
  const colours = new Float32Array(paint ? 3 * positions.count : 0);
  for (let index = 0; index < positions.count; index++) {
    const height = ground.h(direction.fromBufferAttribute(positions, index).normalize());
    vertex.copy(ground.center).addScaledVector(direction, ground.radius + height);
    positions.setXYZ(index, vertex.x, vertex.y, vertex.z);
    paint?.color(direction, height, colour).toArray(colours, 3 * index);
  }
  if (paint) geometry.setAttribute('color', new BufferAttribute(colours, 3));
  geometry.computeBoundingSphere();
}

function shareNormal(geometry: BufferGeometry, first: number, last: number, stride: number): void {
  const normals = geometry.getAttribute('normal');
  direction.set(0, 0, 0);
  for (let index = first; index <= last; index += stride) direction.add(vertex.fromBufferAttribute(normals, index));
  const { x, y, z } = direction.normalize();
  for (let index = first; index <= last; index += stride) normals.setXYZ(index, x, y, z);
}
