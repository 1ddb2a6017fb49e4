import { BufferGeometry, ConeGeometry, CylinderGeometry, Float32BufferAttribute, IcosahedronGeometry } from 'three';
import { STRUCTURE_GEOMETRIES } from '../../structures/model/structure-geometry';

/** Shared by all trees and small props, whatever world they grow in: what has one geometry is drawn together. */
export const NATURE_GEOMETRIES = {
  box: STRUCTURE_GEOMETRIES.box,
  trunk: new CylinderGeometry(0.36, 0.5, 1, 7),
  cone: new ConeGeometry(0.5, 1, 8),
  crown: new IcosahedronGeometry(0.5, 0),
  rock: new IcosahedronGeometry(0.5, 0),
  cylinder: new CylinderGeometry(0.5, 0.5, 1, 10),
  frond: frond(),
} as const;

/** A palm leaf: seen from both sides, and no solid. */
function frond(): BufferGeometry {
  const geometry = new BufferGeometry();
  const corners = [-0.05, 0, -0.5, 0.05, 0, -0.5, -0.35, 0.15, 0, 0.35, 0.15, 0, 0, -0.35, 0.5];
  geometry.setAttribute('position', new Float32BufferAttribute(corners, 3));
  geometry.setIndex([0, 1, 3, 0, 3, 2, 2, 3, 4]);
  geometry.computeVertexNormals();
  return geometry;
}
