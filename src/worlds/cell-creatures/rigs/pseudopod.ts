import {
  BufferAttribute,
  BufferGeometry,
  CatmullRomCurve3,
  DynamicDrawUsage,
  type Material,
  type Mesh,
  type Object3D,
  Vector3,
} from 'three';
import { ACROSS, UP } from '../../../math/axes';
import { addRigMesh } from './rig-meshes';

export interface Pseudopod {
  readonly mesh: Mesh;
  /** Lays the tube through four points; `thickness` is its radius at the root. */
  update(points: Vector3[], thickness: number): void;
}

const SEGMENTS = 26;
const SIDES = 8;
/** The last vertex of a ring closes the seam. */
const RING = SIDES + 1;
const TIP_SHARE = 0.32;

const centres = Array.from({ length: SEGMENTS + 1 }, () => new Vector3());
const tangent = new Vector3();
const side = new Vector3();
const third = new Vector3();
const outward = new Vector3();

/** A tube that bends with every pose. */
export function createPseudopod(parent: Object3D, material: Material): Pseudopod {
  const stream = () => new BufferAttribute(new Float32Array(3 * RING * (SEGMENTS + 1)), 3).setUsage(DynamicDrawUsage);
  const places = stream();
  const normals = stream();
  const geometry = new BufferGeometry().setAttribute('position', places).setAttribute('normal', normals);
  const index: number[] = [];
  for (let ring = 0; ring < SEGMENTS; ring++) {
    for (let at = ring * RING; at < ring * RING + SIDES; at++) {
      index.push(at, at + RING, at + 1, at + 1, at + RING, at + RING + 1);
    }
  }
  geometry.setIndex(index);
  const curve = new CatmullRomCurve3();

  function update(points: Vector3[], thickness: number): void {
    curve.points = points;
    for (let ring = 0; ring <= SEGMENTS; ring++) curve.getPoint(ring / SEGMENTS, centres[ring]);
    for (let ring = 0; ring <= SEGMENTS; ring++) {
      tangent.subVectors(centres[Math.min(ring + 1, SEGMENTS)]!, centres[Math.max(ring - 1, 0)]!).normalize();
      side.crossVectors(tangent, Math.abs(tangent.y) > 0.92 ? ACROSS : UP).normalize();
      third.crossVectors(side, tangent);
      const radius = thickness * (TIP_SHARE + (1 - TIP_SHARE) * (1 - ring / SEGMENTS) ** 0.65);
      for (let corner = 0; corner < RING; corner++) {
        const angle = (2 * Math.PI * corner) / SIDES;
        // Normals from the faces would show the seam as a crease.
        outward.copy(side).multiplyScalar(Math.cos(angle)).addScaledVector(third, Math.sin(angle));
        normals.setXYZ(ring * RING + corner, outward.x, outward.y, outward.z);
        outward.multiplyScalar(radius).add(centres[ring]!);
        places.setXYZ(ring * RING + corner, outward.x, outward.y, outward.z);
      }
    }
    places.needsUpdate = normals.needsUpdate = true;
    geometry.computeBoundingBox();
    geometry.computeBoundingSphere();
  }

  return { mesh: addRigMesh(geometry, material, parent), update };
}
