/*
 * Models five kinds of growth from tubes and spheres and packs each into a few merged geometries.
 * A variant's function lists its pieces using whichever shape set it is handed, so the fine and
 * the coarse model come from one description. `floraPrototypes` runs each function with both sets,
 * groups the pieces by material key and lets `merged` join each group. Vertex ranges for collider
 * boxes travel with the pieces and are shifted to their place in the merged geometry.
 */
import { type BufferGeometry, SphereGeometry, TubeGeometry } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import type { Triple } from '../../../math/vectors';
import { curveThrough, listOf } from '../meshes';
import { CELL_PALETTE } from '../palette';
import { TissueMaterial } from '../tissue-material';

/** All pieces of one variant that wear the same material. */
export interface FloraBatch {
  /** Its user data holds `nativeColliderParts`. */
  readonly geometry: BufferGeometry;
  /** The same with a quarter of the triangles, for what is far. */
  readonly coarse: BufferGeometry;
  /**
   * One object per key, shared by all variants that use it, so a change or a disposal here reaches
   * the others too.
   */
  readonly material: TissueMaterial;
  readonly opaque: boolean;
}

export interface FloraPrototype {
  readonly name: string;
  readonly batches: readonly FloraBatch[];
  /** m at scale 1. */
  readonly footprint: number;
  /**
   * In the units of the pieces, at scale 1. The fork's higher bulb tops out at 5.45 + 0.31 = 5.76,
   * just under its 5.8.
   */
  readonly height: number;
}

/** Vertices whose bounds make one collider box. */
export interface NativeColliderPart {
  /**
   * They count through the merged geometry, not through the single piece that the box came from.
   */
  readonly indices: number[];
}

/**
 * Without depth writes a clear bulb can't hide what is drawn after it, such as the `tip` bulb that
 * sits inside the amber one in `hook` and `bud`.
 */
const CLEAR = { transparent: true, depthWrite: false, envMapIntensity: 0.2 };
const MATERIALS = {
  stem: new TissueMaterial({ color: 0x649b89, roughness: 0.41, metalness: 0.015, envMapIntensity: 0.18 }),
  tip: new TissueMaterial({ color: CELL_PALETTE.pearl, roughness: 0.35, envMapIntensity: 0.2 }),
  rose: new TissueMaterial({ color: 0xc3948b, roughness: 0.47, envMapIntensity: 0.15 }),
  amber: new TissueMaterial({ color: 0xd7a067, roughness: 0.33, opacity: 0.34, ...CLEAR }),
  milk: new TissueMaterial({ color: 0xa9d1bd, roughness: 0.27, opacity: 0.29, ...CLEAR }),
};
type MaterialKey = keyof typeof MATERIALS;

interface Piece {
  readonly key: MaterialKey;
  readonly geometry: BufferGeometry;
  /** First vertex and count of each collider box. */
  readonly boxes: readonly (readonly [number, number])[];
}

const { sin, cos } = Math;

/** One box for every two segments, so that a bent stem is no wall. */
const stemOf =
  (segments: number, sides: number) =>
  (radius: number, ...points: Triple[]): Piece => ({
    key: 'stem',
    geometry: new TubeGeometry(curveThrough(points), segments, radius, sides),
    boxes: listOf(segments / 2, (box) => [2 * box * (sides + 1), 3 * (sides + 1)]),
  });

/**
 * The unit sphere is scaled before it is moved; the other way round the scale would stretch its
 * position as well. The whole bulb makes one box.
 */
const bulbOf =
  (around: number, high: number) =>
  (key: MaterialKey, position: Triple, scale: Triple): Piece => {
    const geometry = new SphereGeometry(1, around, high).scale(...scale).translate(...position);
    return { key, geometry, boxes: [[0, geometry.getAttribute('position').count]] };
  };

/**
 * Segment counts must be even, as each stem box spans two segments. The fine stem has 17 rings of
 * 7 vertices and gets 8 boxes of 21; box 1 starts at vertex 14, on the last ring of box 0, so no
 * gap opens between them.
 */
const FINE = { stem: stemOf(16, 6), largeBulb: bulbOf(12, 9), smallBulb: bulbOf(9, 7) };
const COARSE: Shapes = { stem: stemOf(6, 4), largeBulb: bulbOf(8, 6), smallBulb: bulbOf(5, 4) };
/**
 * Binds the coarse set to the same builders with the same parameters, so a variant can take
 * either.
 */
type Shapes = typeof FINE;

const fork = ({ stem, largeBulb, smallBulb }: Shapes): Piece[] => [
  stem(0.17, [0, -0.08, 0], [0.1, 2.4, 0], [-0.15, 4.1, 0.1]),
  ...[-1, 1].flatMap((side) => {
    const end: Triple = [0.9 * side, 5.35 + 0.1 * side, 0.18 * side];
    return [stem(0.13, [0.1, 2.6, 0], [0.65 * side, 4.45, 0.1], end), largeBulb('tip', end, [0.46, 0.31, 0.39])];
  }),
  smallBulb('rose', [0, 0.13, 0], [0.62, 0.24, 0.54]),
];

const fan = ({ stem, smallBulb }: Shapes): Piece[] => [
  ...listOf(5, (k) => {
    // Runs from -2 to 2, so the stems start close together and lean apart. The outer ends stand
    // near y = 3.5 and the middle one near 2.3.
    const aside = k - 2;
    const end: Triple = [0.48 * aside, 2.9 + 0.6 * cos(1.6 * k), 0.25 * sin(2 * k)];
    return [
      stem(0.085, [0.1 * aside, 0.05, 0], [0.25 * aside, 1.3, 0.2], end),
      smallBulb('tip', end, [0.22, 0.17, 0.19]),
    ];
  }).flat(),
  smallBulb('rose', [0, 0.14, 0], [0.9, 0.27, 0.57]),
];

const hook = ({ stem, largeBulb, smallBulb }: Shapes): Piece[] => [
  stem(0.19, [0, -0.06, 0], [0.3, 2, 0], [1.1, 3.8, 0.1], [0.2, 5.1, 0.2], [-1.1, 4.6, 0.3]),
  largeBulb('amber', [-0.9, 4.5, 0.3], [0.85, 0.62, 0.6]),
  smallBulb('tip', [-1, 4.55, 0.3], [0.32, 0.26, 0.3]),
  smallBulb('rose', [0, 0.12, 0], [0.65, 0.24, 0.6]),
];

const bud = ({ largeBulb, smallBulb }: Shapes): Piece[] => [
  largeBulb('amber', [0, 1.5, 0], [1.2, 1.65, 0.98]),
  largeBulb('tip', [-0.16, 1.42, 0.1], [0.47, 0.72, 0.43]),
  ...listOf(6, (k) => {
    const angle = (k * Math.PI) / 3;
    return smallBulb('rose', [0.92 * cos(angle), 0.18, 0.75 * sin(angle)], [0.4, 0.28, 0.37]);
  }),
];

const raft = ({ largeBulb, smallBulb }: Shapes): Piece[] => [
  ...listOf(6, (k) => {
    // 0 for the first bulb, which stays in the middle, and 1 for the other five, which lie on an
    // ellipse around it, each 2.4 rad further on.
    const reach = Math.min(k, 1);
    const place: Triple = [reach * cos(2.4 * k), 0.43 + 0.12 * sin(1.4 * k), 0.75 * reach * sin(2.4 * k)];
    return largeBulb(k % 2 ? 'milk' : 'rose', place, [0.85, 0.52, 0.72]);
  }),
  smallBulb('tip', [0.2, 0.48, 0.1], [0.28, 0.23, 0.25]),
];

/** A frame's `variant` is an index into this list. */
export const FLORA_VARIANTS = [
  { name: 'fork', footprint: 1.35, height: 5.8, pieces: fork },
  { name: 'fan', footprint: 1.6, height: 3.7, pieces: fan },
  { name: 'hook', footprint: 1.8, height: 5.6, pieces: hook },
  { name: 'bud', footprint: 1.65, height: 3.4, pieces: bud },
  { name: 'raft', footprint: 2, height: 1.2, pieces: raft },
] as const;

function merged(pieces: readonly Piece[]): BufferGeometry {
  const parts: NativeColliderPart[] = [];
  // Vertices of the pieces already passed. After one fine stem it is 17 * 7 = 119, so the first
  // box of the next piece starts there.
  let offset = 0;
  for (const { geometry, boxes } of pieces) {
    for (const [first, count] of boxes) parts.push({ indices: listOf(count, (vertex) => offset + first + vertex) });
    offset += geometry.getAttribute('position').count;
  }
  // Joins in list order, which the offsets above rely on. It also wants the same attributes in
  // each part, and spheres and tubes both carry position, normal and uv with an index.
  const geometry = mergeGeometries(pieces.map((piece) => piece.geometry));
  geometry.userData.nativeColliderParts = parts;
  return geometry;
}

let prototypes: readonly FloraPrototype[] | undefined;

/** Built on first use, and kept for the page's life. */
export function floraPrototypes(): readonly FloraPrototype[] {
  // Keeps the order of `FLORA_VARIANTS`, so a frame's `variant` finds its prototype by index.
  prototypes ??= FLORA_VARIANTS.map(({ name, footprint, height, pieces }) => {
    const [fine, coarse] = [pieces(FINE), pieces(COARSE)];
    // The fine model alone decides the keys. The coarse one has the same keys because the same
    // function made it, so neither filter below comes out empty.
    const batches = [...new Set(fine.map(({ key }) => key))].map((wanted): FloraBatch => {
      const of = (all: readonly Piece[]): BufferGeometry => merged(all.filter(({ key }) => key === wanted));
      const material = MATERIALS[wanted];
      return { geometry: of(fine), coarse: of(coarse), material, opaque: !material.transparent };
    });
    return { name, footprint, height, batches };
  });
  return prototypes;
}
