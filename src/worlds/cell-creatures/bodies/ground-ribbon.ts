import {
  BufferGeometry,
  type CatmullRomCurve3,
  DoubleSide,
  Float32BufferAttribute,
  MeshBasicMaterial,
  type Object3D,
} from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { flatLength } from '../../../math/scalars';
import { addMesh, curveThrough, type MeshOf } from '../meshes';

export interface GroundRibbon {
  readonly mesh: MeshOf<MeshBasicMaterial>;
  /** At height 0, for signals that travel along it. */
  readonly curve: CatmullRomCurve3;
}

const STEPS = 80;
/** m above the ground. */
const LIFT = 0.035;

/** A thin unlit band that follows the ground through points [x, z]. */
export function createGroundRibbon(
  parent: Object3D,
  height: HeightAt,
  points: readonly (readonly [number, number])[],
  halfWidth: number,
  color: number,
  opacity = 0.3,
): GroundRibbon {
  const curve = curveThrough(points.map(([x, z]) => [x, 0, z]));
  const places: number[] = [];
  const index: number[] = [];
  for (let step = 0; step <= STEPS; step++) {
    const centre = curve.getPoint(step / STEPS);
    const tangent = curve.getTangent(step / STEPS);
    const across = halfWidth / (flatLength(tangent.x, tangent.z) || 1);
    for (const side of [1, -1]) {
      const x = centre.x + side * across * tangent.z;
      const z = centre.z - side * across * tangent.x;
      places.push(x, height(x, z) + LIFT, z);
    }
    const first = 2 * step;
    if (step < STEPS) index.push(first, first + 1, first + 2, first + 1, first + 3, first + 2);
  }
  const geometry = new BufferGeometry().setAttribute('position', new Float32BufferAttribute(places, 3)).setIndex(index);
  geometry.computeVertexNormals();
  const material = new MeshBasicMaterial({
    color,
    opacity,
    transparent: true,
    side: DoubleSide,
    forceSinglePass: true,
    depthWrite: false,
    // From afar its few centimetres of lift are less than the depth buffer tells apart.
    polygonOffset: true,
    polygonOffsetFactor: -1,
    polygonOffsetUnits: -1,
  });
  return { mesh: addMesh(parent, geometry, material), curve };
}
