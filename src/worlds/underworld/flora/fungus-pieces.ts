import {
  BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  DoubleSide,
  LineBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  Vector3,
} from 'three';
import type { FungusKind } from './fungus';

/** A third of a unit cap, centred on its box. */
export interface CapWedge {
  /** Its groups are the top, the underside and the cut faces. */
  readonly geometry: BufferGeometry;
  readonly gills: BufferGeometry;
  /** Where its box lies in the whole cap, and the box's size. */
  readonly centre: Vector3;
  readonly size: Vector3;
}

export const WEDGE_ANGLE = (2 * Math.PI) / 3;
const RINGS = 5;
const STEPS = 10;
/** How far the top rises and the underside sags in the middle. */
const TOP = 0.68;
const UNDERSIDE = -0.07;

function capWedgeGeometry(index: number): CapWedge {
  const at = (radius: number, share: number, bulge: number) =>
    new Vector3().setFromCylindricalCoords(radius, (index + share) * WEDGE_ANGLE, bulge * (1 - radius ** 2));
  const geometry = new BufferGeometry();
  const points: Vector3[] = [];
  const triangles: number[] = [];
  const addGrid = (material: number, steps: number, point: (radius: number, share: number) => Vector3) => {
    geometry.addGroup(triangles.length, 6 * RINGS * steps, material);
    for (let ring = 0; ring <= RINGS; ring++) {
      for (let step = 0; step <= steps; step++) {
        const corner = points.push(point(ring / RINGS, step / steps)) - 1;
        const outer = corner + steps + 1;
        if (ring < RINGS && step < steps) triangles.push(corner, outer, outer + 1, corner, outer + 1, corner + 1);
      }
    }
  };
  addGrid(0, STEPS, (radius, share) => at(radius, share, TOP));
  addGrid(1, STEPS, (radius, share) => at(radius, share, UNDERSIDE));
  for (const edge of [0, 1]) addGrid(2, 1, (radius, down) => at(radius, edge, down ? UNDERSIDE : TOP));
  geometry.groups[2]!.count += geometry.groups.pop()!.count;
  geometry.setFromPoints(points).setIndex(triangles).computeVertexNormals();
  geometry.computeBoundingBox();
  const centre = geometry.boundingBox!.getCenter(new Vector3());
  const size = geometry.boundingBox!.getSize(new Vector3());

  const lines: Vector3[] = [];
  for (let gill = 1; gill <= 9; gill++) {
    for (let step = 1; step < 8; step++)
      lines.push(at(step / 8, gill / 10, UNDERSIDE), at((step + 1) / 8, gill / 10, UNDERSIDE));
  }
  const gills = new BufferGeometry().setFromPoints(lines).translate(-centre.x, -centre.y - 0.012, -centre.z);
  return { geometry: geometry.center(), gills, centre, size };
}

export const CAP_WEDGES: readonly CapWedge[] = [0, 1, 2].map(capWedgeGeometry);
export const STEM_PIECE = new CylinderGeometry(0.12, 0.16, 1, 7);
export const LEAF = new ConeGeometry(1, 1, 3);

function flesh(look: MeshStandardMaterialParameters): MeshStandardMaterial {
  return new MeshStandardMaterial({ ...look, side: DoubleSide });
}

function materialSet(
  top: number,
  topGlow: number,
  under: number,
  underGlow: number,
  stem: number,
  gills: number,
  spores: number,
) {
  return {
    top: flesh({ color: top, emissive: topGlow, emissiveIntensity: 0.25, roughness: 0.84 }),
    underside: flesh({ color: under, emissive: underGlow, emissiveIntensity: 0.55, roughness: 0.9 }),
    stem: flesh({ color: stem, roughness: 1 }),
    gills: new LineBasicMaterial({ color: gills }),
    spores,
  };
}

const AMBER = materialSet(0xa87c43, 0x402a08, 0xf2d68b, 0x795b19, 0xd7c08d, 0xb29c5f, 0xffd58a);
const TURQUOISE = materialSet(0x478f95, 0x0c4348, 0xb8ebce, 0x3f887b, 0xa2bfad, 0x488b80, 0xafffe4);

export function fungusFragmentMaterials(kind: FungusKind): typeof AMBER {
  return kind === 'shelf' ? AMBER : TURQUOISE;
}
