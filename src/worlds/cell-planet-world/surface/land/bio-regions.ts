/** Where the named regions between the districts lie, and what shape they have. Directions are unit vectors. */

import { Vector3 } from 'three';
import { fibonacciDirection } from '../../../../math/golden-spiral';
import { leastOf } from '../../../../math/lists';
import { smoothBetween } from '../../../../math/scalars';
import type { Point3, Triple } from '../../../../math/vectors';
import { districtCoordinates, type TangentBasis } from '../../../planet-trajectory';
import { arcBetween } from '../arcs';

export const BIO_REGION_KINDS = ['plexus', 'folds', 'pores', 'vesicle-berth'] as const;
type BioRegionKind = (typeof BIO_REGION_KINDS)[number];

export interface BioRegion extends TangentBasis {
  readonly id: string;
  readonly name: string;
  readonly color: number;
  readonly kind: BioRegionKind;
  readonly kindIndex: number;
  readonly position: Vector3;
  /** m */
  readonly radius: number;
  /** Stretch along `right` and `forward`. */
  readonly aspect: [number, number];
  /** Turns the bays of its outline, rad. */
  readonly phase: number;
  readonly corridor: { readonly width: number; readonly points: readonly Vector3[] };
  /** Over the ground that lies u m along `right` and v m along `forward`. */
  point(u?: number, v?: number, altitude?: number): Vector3;
}

export interface District {
  readonly normal: Vector3;
  /** m */
  readonly radius: number;
}

/** Radii in m, on a planet of 1000 m. */
export const REGION_TABLE = [
  { name: 'Медовое сплетение', color: 0x559389, radius: 425 },
  { name: 'Складки Гольджи', color: 0xa9ad83, radius: 410 },
  { name: 'Венчик тихих пор', color: 0x426f78, radius: 375 },
  { name: 'Везикулярная пристань', color: 0x819977, radius: 400 },
  { name: 'Красная дельта', color: 0xb9777d, radius: 380 },
  { name: 'Серебряный ретикулум', color: 0x7eaaa3, radius: 390 },
  { name: 'Чёрная розетка', color: 0x496c78, radius: 395 },
  { name: 'Янтарный караван', color: 0xb59a61, radius: 410 },
  { name: 'Цитоплазменные русла', color: 0x468e9a, radius: 390 },
  { name: 'Перламутровые складки', color: 0xb8ab80, radius: 365 },
  { name: 'Коралловый венчик', color: 0xb17d8a, radius: 380 },
  { name: 'Лизосомный архипелаг', color: 0x8ca38c, radius: 400 },
] as const;

export const REGION_ASPECTS: Readonly<Record<BioRegionKind, readonly [number, number]>> = {
  plexus: [1.09, 0.94],
  folds: [1.08, 0.88],
  pores: [0.98, 1.04],
  'vesicle-berth': [1.2, 0.78],
};

const AXIS_ENDS: readonly Triple[] = [
  [1, 0, 0],
  [-1, 0, 0],
];
const CANDIDATES = { count: 384, twistPerSeed: 0.000013, leastProtection: 0.95, sameAbove: 0.999 };
/** In radii: no outline reaches farther. */
const FOOTPRINT_REACH = 1.55;

const place = { u: 0, v: 0, distance: 0 };

/** The ends of the x axis, and then always the free direction that lies farthest from all that is taken. */
export function placeRegions(
  count: number,
  seed: number,
  districts: readonly District[],
  protection: (direction: Vector3) => number,
): Vector3[] {
  const chosen = AXIS_ENDS.map((end) => new Vector3(...end)).slice(0, count);
  const free = Array.from({ length: CANDIDATES.count }, (_, index) =>
    fibonacciDirection(index, CANDIDATES.count, CANDIDATES.twistPerSeed * seed),
  ).filter((direction) => protection(direction) >= CANDIDATES.leastProtection);
  while (chosen.length < count) {
    const taken = [...districts.map(({ normal }) => normal), ...chosen];
    const open = free.filter((direction) => chosen.every((other) => other.dot(direction) <= CANDIDATES.sameAbove));
    const farthest = leastOf(open, (direction) => -Math.min(...taken.map((other) => arcBetween(other, direction, 1))));
    if (!farthest) break;
    chosen.push(farthest);
  }
  return chosen;
}

/** 1 in the heart of a region, 0 outside its wobbly outline. */
export function footprint(region: BioRegion, direction: Readonly<Point3>, planetRadius: number): number {
  const { radius, aspect, phase, kind } = region;
  const { u, v, distance } = districtCoordinates(region, planetRadius, direction, place);
  if (distance > FOOTPRINT_REACH * radius) return 0;
  const a = u / (radius * aspect[0]);
  const b = v / (radius * aspect[1]);
  const angle = Math.atan2(b, a);
  const outline = 1 + 0.12 * Math.sin(3 * angle + phase) + 0.065 * Math.cos(5 * angle - 0.7 * phase);
  const weight = 1 - smoothBetween(0.58, 1, Math.hypot(a, b) / outline);
  if (kind === 'folds') {
    const opening = smoothBetween(-0.85, -0.3, Math.cos(Math.atan2(b + 0.22, 0.85 * a) - 0.12 * phase));
    return weight * (0.25 + 0.75 * opening);
  }
  if (kind !== 'vesicle-berth') return weight;
  const offAxis = b - 0.14 * Math.sin(3.7 * a + phase);
  return weight * (0.35 + 0.65 * Math.exp(-5 * offAxis * offAxis));
}
