import { Vector3 } from 'three';
import { UP } from '../../../math/axes';
import { lcgRandom } from '../../../math/random-streams';
import { clamp } from '../../../math/scalars';
import type { Point3, Triple } from '../../../math/vectors';

export type DistrictId =
  'quiet-origin' | 'north-lagoon' | 'amber-gardens' | 'coral-coast' | 'southern-sea' | 'dna-sanctuary';

type DistrictKind = 'dna' | 'lake' | 'garden' | 'infected';

interface LakeRow {
  radius: number;
  /** Stretch along the district's `right` and `forward`. */
  aspect: readonly [number, number];
  maxDepth: number;
  color: number;
}

/** Lengths in m. */
export interface Lake extends LakeRow {
  /** Turns the bays of its outline, rad. */
  phase: number;
  /** Heights of the water and of the wet band round it over the base radius. */
  surfaceOffset: number;
  wetOffset: number;
  wetWidth: number;
}

/** A district of a planet. */
export interface PlanetLocation {
  readonly id: DistrictId;
  readonly name: string;
  readonly kind: DistrictKind;
  readonly color: number;
  /** Where the route passes it, rad. */
  readonly phase: number;
  /** Along the ground, m. */
  readonly radius: number;
  readonly normal: Vector3;
  /** Its middle, on the ground once the locations know their terrain. */
  readonly position: Vector3;
  readonly right: Vector3;
  readonly forward: Vector3;
  readonly shapePhase: number;
  readonly water: Lake | null;
}

export interface LakeDistrict extends PlanetLocation {
  readonly water: Lake;
}

/** Arc lengths round a district's middle, m: along its `right`, its `forward`, and straight. */
export interface DistrictCoordinates {
  u: number;
  v: number;
  distance: number;
}

interface DistrictRow extends Pick<PlanetLocation, 'id' | 'name' | 'kind' | 'color' | 'phase' | 'radius'> {
  compactName: string;
  normal: Triple;
  water?: LakeRow;
}

/** Height of all standing water over the base radius, m. */
export const WATER_LEVEL = 0.065;

/** The radius that the table's lengths are made for; a compact planet shrinks them. */
const TABLE_RADIUS = 1000;
const COMPACT_LAKE = { growth: 1.25, color: 0x368cb2, wetWidth: 2.5 };
const WET_WIDTH = 14;

const onMeridian = (x: number, phase: number) => ({
  phase,
  normal: [x, Math.cos(phase), Math.sin(phase)] satisfies Triple,
});

const DISTRICTS: readonly DistrictRow[] = [
  {
    id: 'quiet-origin',
    compactName: 'Лесная долина',
    name: 'Тихая нить',
    kind: 'dna',
    ...onMeridian(0, 0),
    radius: 150,
    color: 0x83b9aa,
  },
  {
    id: 'north-lagoon',
    compactName: 'Речное озеро',
    name: 'Бирюзовая заводь',
    kind: 'lake',
    phase: 0.23,
    normal: [0.14, 0.978, 0.18],
    radius: 195,
    color: 0x398e89,
    water: { radius: 112, aspect: [1.07, 1.16], maxDepth: 1.25, color: 0x238e93 },
  },
  {
    id: 'amber-gardens',
    compactName: 'Янтарные горы',
    name: 'Янтарные сады',
    kind: 'garden',
    ...onMeridian(-0.12, 0.91),
    radius: 235,
    color: 0xb79a54,
  },
  {
    id: 'coral-coast',
    compactName: 'Красный разлом',
    name: 'Коралловый надлом',
    kind: 'infected',
    ...onMeridian(0.12, 1.65),
    radius: 215,
    color: 0xb86d76,
    water: { radius: 95, aspect: [1.22, 0.91], maxDepth: 1.5, color: 0x418e91 },
  },
  {
    id: 'southern-sea',
    compactName: 'Озёрный край',
    name: 'Южная цитоплазма',
    kind: 'lake',
    ...onMeridian(-0.13, 2.88),
    radius: 245,
    color: 0x3f9b98,
    water: { radius: 155, aspect: [1.13, 0.96], maxDepth: 1.6, color: 0x258e9e },
  },
  {
    id: 'dna-sanctuary',
    compactName: 'Живой архив',
    name: 'Архив живого',
    kind: 'dna',
    ...onMeridian(0.1, 4.55),
    radius: 225,
    color: 0x9bbaa4,
  },
];

export function buildDistricts(planetRadius: number, seed: number, compact: boolean): PlanetLocation[] {
  const random = lcgRandom(seed);
  const nextPhase = (): number => 2 * Math.PI * random();
  const scaled = (length: number): number => (compact ? (length * planetRadius) / TABLE_RADIUS : length);
  const lakeOf = (row: LakeRow): Lake => ({
    ...row,
    radius: scaled(row.radius) * (compact ? COMPACT_LAKE.growth : 1),
    color: compact ? COMPACT_LAKE.color : row.color,
    phase: nextPhase(),
    surfaceOffset: WATER_LEVEL,
    wetOffset: 0.04,
    wetWidth: compact ? COMPACT_LAKE.wetWidth : WET_WIDTH,
  });
  return DISTRICTS.map(({ compactName, water, ...row }) => {
    const normal = new Vector3(...row.normal).normalize();
    const right = normal
      .clone()
      .cross(Math.abs(normal.z) < 0.94 ? new Vector3(0, 0, 1) : UP)
      .normalize();
    return {
      ...row,
      name: compact ? compactName : row.name,
      radius: scaled(row.radius),
      normal,
      position: normal.clone().multiplyScalar(planetRadius),
      right,
      forward: right.clone().cross(normal).normalize(),
      // The district draws before its lake.
      shapePhase: nextPhase(),
      water: water ? lakeOf(water) : null,
    };
  });
}

export function hasLake(location: PlanetLocation): location is LakeDistrict {
  return location.water !== null;
}

/** The azimuthal equidistant map round a district, for a unit direction. */
export function districtCoordinates(
  { normal, right, forward }: Pick<PlanetLocation, 'normal' | 'right' | 'forward'>,
  planetRadius: number,
  { x, y, z }: Readonly<Point3>,
  out: DistrictCoordinates,
): DistrictCoordinates {
  const cosine = clamp(x * normal.x + y * normal.y + z * normal.z, -1, 1);
  const u = x * right.x + y * right.y + z * right.z;
  const v = x * forward.x + y * forward.y + z * forward.z;
  const aside = u * u + v * v;
  const isOnAxis = aside < 1e-14;
  out.distance = isOnAxis && cosine > 0 ? 0 : Math.acos(cosine) * planetRadius;
  const stretch = out.distance / Math.sqrt(aside);
  out.u = isOnAxis ? out.distance : u * stretch;
  out.v = isOnAxis ? 0 : v * stretch;
  return out;
}
