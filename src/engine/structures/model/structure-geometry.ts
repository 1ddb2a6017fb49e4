import {
  BoxGeometry,
  BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  DoubleSide,
  Float32BufferAttribute,
  FrontSide,
  LatheGeometry,
  type Material,
  MeshLambertMaterial,
  Vector2,
} from 'three';
import { getOrMake } from '../../../math/maps';
import type { Point3 } from '../../../math/vectors';
import type { ConvexData } from '../../contracts/physics-host';
import { type Finish, FinishedMaterial } from './finished-material';

/** A convex shape with everything that draws it and tells what is inside. */
export interface ConvexForm {
  readonly geometry: BufferGeometry;
  readonly shape: ConvexData;
  readonly inside: (point: Point3) => boolean;
}

/** Shared by all structures: parts of one geometry and colour are drawn together. */
export const STRUCTURE_GEOMETRIES = {
  box: new BoxGeometry(),
  cylinder: new CylinderGeometry(0.5, 0.5, 1, 12),
  cone: new ConeGeometry(0.5, 1, 12),
  dish: new LatheGeometry(
    [new Vector2(0, -0.5), new Vector2(0.16, -0.38), new Vector2(0.34, -0.08), new Vector2(0.5, 0.5)],
    12,
  ),
} as const;

/** Flat faces without an index: every face has corners of its own. */
export function convexToGeometry({ vertices, faces }: ConvexData): BufferGeometry {
  const positions: number[] = [];
  for (const face of faces) {
    for (let corner = 1; corner + 1 < face.length; corner++) {
      for (const index of [face[0], face[corner], face[corner + 1]]) {
        positions.push(...(vertices[index as number] as readonly number[]));
      }
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new Float32BufferAttribute(positions, 3));
  geometry.computeVertexNormals();
  return geometry;
}

const halfGableShape: ConvexData = {
  vertices: [
    [-0.5, -0.5, -0.5],
    [0.5, -0.5, -0.5],
    [-0.5, 0.5, -0.5],
    [-0.5, -0.5, 0.5],
    [0.5, -0.5, 0.5],
    [-0.5, 0.5, 0.5],
  ],
  faces: [
    [0, 2, 1],
    [3, 4, 5],
    [0, 1, 4, 3],
    [0, 3, 5, 2],
    [1, 2, 5, 4],
  ],
};

/** Half of a gable: upright at −x, sloping down to +x. */
export const HALF_GABLE_PRISM: ConvexForm = {
  geometry: convexToGeometry(halfGableShape),
  shape: halfGableShape,
  inside: ({ x, y }) => x + y < 0.03,
};

const roofWedges = new Map<string, ConvexForm>();

/** The gap between a slope's inner end and the plane of the ridge, m. */
const RIDGE_GAP = 0.008;
const TOLERANCE = 0.01;

/**
 * One slope of a roof in unit coordinates: scaled to its length, thickness and depth and tilted, its inner end stands
 * upright beside the ridge, so that two slopes meet without overlapping.
 */
export function roofWedgeShape(run: number, rise: number, thickness: number): ConvexForm {
  const key = `${run}:${rise}:${thickness}`;
  const known = roofWedges.get(key);
  if (known) return known;

  const length = Math.hypot(run, rise);
  const innerEnd = (y: number) => (RIDGE_GAP - run / 2 - (rise / length) * thickness * y) / run;
  const vertices: [number, number, number][] = [];
  for (const z of [-0.5, 0.5]) {
    for (const y of [-0.5, 0.5]) vertices.push([innerEnd(y), y, z], [0.5, y, z]);
  }
  const shape: ConvexData = {
    vertices,
    faces: [
      [0, 2, 3, 1],
      [4, 5, 7, 6],
      [0, 1, 5, 4],
      [2, 6, 7, 3],
      [0, 4, 6, 2],
      [1, 3, 7, 5],
    ],
  };
  const wedge: ConvexForm = {
    geometry: convexToGeometry(shape),
    shape,
    inside: ({ x, y }) => x > innerEnd(y) - TOLERANCE && x < 0.5 + TOLERANCE,
  };
  roofWedges.set(key, wedge);
  return wedge;
}

const materials = new Map<string, MeshLambertMaterial>();

/** Plain and diffuse: the capture of the map keeps nothing of a material but its colour and side. */
export function structureMaterial(colour: number, doubleSided = false, finish?: Finish): MeshLambertMaterial {
  const key = `${colour}${doubleSided ? ':double' : ''}${finish ? `:${finish}` : ''}`;
  return getOrMake(materials, key, () => {
    const look = { color: colour, flatShading: true, side: doubleSided ? DoubleSide : FrontSide };
    return finish ? Object.assign(new FinishedMaterial(look), { finish }) : new MeshLambertMaterial(look);
  });
}

/** For cores, bulbs and veins; shared like the plain ones, and never one of them. */
export function glowingMaterial(colour: number, emissive: number, emissiveIntensity: number): MeshLambertMaterial {
  const look = { color: colour, flatShading: true, emissive, emissiveIntensity };
  return getOrMake(materials, `${colour}:glow:${emissive}:${emissiveIntensity}`, () => new MeshLambertMaterial(look));
}

/** A material that its colour, side and flags tell all about: what has one can be drawn and captured by them. */
export function isPlainDiffuse(material: Material | readonly Material[]): material is MeshLambertMaterial {
  const { isMeshLambertMaterial, map, normalMap, alphaMap } = material as MeshLambertMaterial;
  return isMeshLambertMaterial === true && !map && !normalMap && !alphaMap;
}

/** For merged meshes that carry their colours in the geometry. */
export const SILHOUETTE_MATERIAL = new MeshLambertMaterial({ vertexColors: true, flatShading: true });
