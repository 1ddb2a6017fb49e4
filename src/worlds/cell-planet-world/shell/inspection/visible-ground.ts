import { type Mesh, Ray, Vector3 } from 'three';
import { leastOf } from '../../../../math/lists';
import { clamp } from '../../../../math/scalars';
import type { CellPlanet } from '../build-planet';

type Ground = Pick<CellPlanet, 'ground' | 'props' | 'terrain'>;
type Triangle = readonly [number, number, number];

/** The probe starts above the point, and looks for colliders so far down; m. */
const PROBE = { rise: 5, compact: 15, detailed: 100 };
/** Of the detailed planet's cap: half its side in m, and its cells along it. */
const CAP = { half: 120, cells: 120 };

function membraneTriangles({ ground }: Ground, up: Vector3): Triangle[] {
  const { widthSegments: width, heightSegments: height } = ground.segments;
  const azimuth = (Math.atan2(up.z, -up.x) + 2 * Math.PI) % (2 * Math.PI);
  const column = Math.min(width - 1, Math.floor((azimuth / (2 * Math.PI)) * width));
  const row = Math.min(height - 1, Math.floor((Math.acos(clamp(up.y, -1, 1)) / Math.PI) * height));
  const corner = row * (width + 1) + column;
  const below = corner + width + 1;
  return [
    [corner + 1, corner, below + 1],
    [corner, below, below + 1],
  ];
}

function capTriangles({ ground, terrain: { radius } }: Ground, up: Vector3): Triangle[] {
  const { capFrame, contactCap } = ground;
  const facing = up.dot(capFrame.up);
  const cellOf = (axis: Vector3) =>
    Math.floor((((radius * up.dot(axis)) / facing + CAP.half) / (2 * CAP.half)) * CAP.cells);
  const [column, row] = [cellOf(capFrame.right), cellOf(capFrame.forward)];
  const { index } = contactCap.geometry;
  if (!index || facing <= 0 || Math.min(column, row) < 0 || Math.max(column, row) >= CAP.cells) return [];
  const first = 6 * (row * CAP.cells + column);
  return [first, first + 3].map((at) => [index.getX(at), index.getX(at + 1), index.getX(at + 2)]);
}

function meet(ray: Ray, { geometry }: Mesh, triangle: Triangle): Vector3 | null {
  const corner = (index: number) => new Vector3().fromBufferAttribute(geometry.getAttribute('position'), index);
  return ray.intersectTriangle(corner(triangle[0]), corner(triangle[1]), corner(triangle[2]), false, new Vector3());
}

/** Of the ground as it is drawn, or of a collider, straight under a point. */
export function visibleGroundPoint(world: Ground, point: Vector3): Vector3 | null {
  const { ground, props, terrain } = world;
  const { compact } = terrain;
  const up = point.clone().normalize();
  const ray = new Ray(point.clone().addScaledVector(up, PROBE.rise), up.clone().negate());
  const mesh = compact ? ground.membrane : ground.contactCap;
  const triangles = compact ? membraneTriangles(world, up) : capTriangles(world, up);
  const collider = props.contact(ray.origin, ray.at(compact ? PROBE.compact : PROBE.detailed, new Vector3()));
  const met = [...triangles.map((triangle) => meet(ray, mesh, triangle)), collider?.point].filter((hit) => !!hit);
  return leastOf(met, (point) => point.distanceTo(ray.origin)) ?? null;
}
