import {
  BufferGeometry,
  Color,
  ConeGeometry,
  CylinderGeometry,
  DataTexture,
  DoubleSide,
  Float32BufferAttribute,
  MeshStandardMaterial,
  SRGBColorSpace,
  Vector3,
} from 'three';
import type { FungusKind } from './fungus';

/** A third of a unit cap, centred on its box. */
interface CapWedge {
  readonly geometry: BufferGeometry;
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
/**
 * A wedge's picture has a row for each of its faces, and runs round the cap. With a material for each face and lines for
 * the gills, one burst would cost some seventy draw calls.
 */
const ROWS = { top: 0, underside: 1, cut: 2, count: 3 } as const;
const TEXELS_ROUND = 40;
const TEXELS_PER_GILL = 4;

function capWedgeGeometry(index: number): CapWedge {
  const at = (radius: number, share: number, bulge: number) =>
    new Vector3().setFromCylindricalCoords(radius, (index + share) * WEDGE_ANGLE, bulge * (1 - radius ** 2));
  const points: Vector3[] = [];
  const uvs: number[] = [];
  const triangles: number[] = [];
  const addFace = (row: number, steps: number, point: (radius: number, share: number) => Vector3) => {
    for (let ring = 0; ring <= RINGS; ring++) {
      for (let step = 0; step <= steps; step++) {
        const corner = points.push(point(ring / RINGS, step / steps)) - 1;
        const outer = corner + steps + 1;
        uvs.push(step / steps, (row + 0.5) / ROWS.count);
        if (ring < RINGS && step < steps) triangles.push(corner, outer, outer + 1, corner, outer + 1, corner + 1);
      }
    }
  };
  addFace(ROWS.top, STEPS, (radius, share) => at(radius, share, TOP));
  addFace(ROWS.underside, STEPS, (radius, share) => at(radius, share, UNDERSIDE));
  for (const edge of [0, 1]) addFace(ROWS.cut, 1, (radius, down) => at(radius, edge, down ? UNDERSIDE : TOP));

  const geometry = new BufferGeometry().setFromPoints(points).setIndex(triangles);
  geometry.setAttribute('uv', new Float32BufferAttribute(uvs, 2));
  geometry.computeVertexNormals();
  geometry.computeBoundingBox();
  const centre = geometry.boundingBox!.getCenter(new Vector3());
  const size = geometry.boundingBox!.getSize(new Vector3());
  return { geometry: geometry.center(), centre, size };
}

export const CAP_WEDGES: readonly CapWedge[] = [0, 1, 2].map(capWedgeGeometry);
export const STEM_PIECE = new CylinderGeometry(0.12, 0.16, 1, 7);
export const LEAF = new ConeGeometry(1, 1, 3);

type FleshColours = Record<'top' | 'topGlow' | 'underside' | 'undersideGlow' | 'stem' | 'gills' | 'spores', number>;

function wedgePicture(top: number, underside: number, gills: number, cut: number): DataTexture {
  const texels = [top, underside, cut].flatMap((face, row) =>
    Array.from({ length: TEXELS_ROUND }, (_, texel) => {
      const colour = row === ROWS.underside && texel % TEXELS_PER_GILL === 0 ? gills : face;
      return [colour >> 16, (colour >> 8) & 255, colour & 255, 255];
    }).flat(),
  );
  const picture = new DataTexture(new Uint8Array(texels), TEXELS_ROUND, ROWS.count);
  picture.colorSpace = SRGBColorSpace;
  picture.needsUpdate = true;
  return picture;
}

function fleshMaterials({ top, topGlow, underside, undersideGlow, stem, gills, spores }: FleshColours) {
  const dimmed = (colour: number, share: number) => new Color(colour).multiplyScalar(share).getHex();
  return {
    cap: new MeshStandardMaterial({
      map: wedgePicture(top, underside, gills, stem),
      emissiveMap: wedgePicture(dimmed(topGlow, 0.25), dimmed(undersideGlow, 0.55), 0, 0),
      emissive: 0xffffff,
      roughness: 0.87,
      side: DoubleSide,
    }),
    leaf: new MeshStandardMaterial({ color: top, emissive: topGlow, emissiveIntensity: 0.25, roughness: 0.84 }),
    stem: new MeshStandardMaterial({ color: stem, roughness: 1 }),
    spores,
  };
}

const AMBER = fleshMaterials({
  top: 0xa87c43,
  topGlow: 0x402a08,
  underside: 0xf2d68b,
  undersideGlow: 0x795b19,
  stem: 0xd7c08d,
  gills: 0xb29c5f,
  spores: 0xffd58a,
});
const TURQUOISE = fleshMaterials({
  top: 0x478f95,
  topGlow: 0x0c4348,
  underside: 0xb8ebce,
  undersideGlow: 0x3f887b,
  stem: 0xa2bfad,
  gills: 0x488b80,
  spores: 0xafffe4,
});

export function fungusFragmentMaterials(kind: FungusKind): typeof AMBER {
  return kind === 'shelf' ? AMBER : TURQUOISE;
}
