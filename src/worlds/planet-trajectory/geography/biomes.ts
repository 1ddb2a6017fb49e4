/*
 * Divides the sphere into named lands by direction from its centre. Each cap turns a direction
 * into a weight, and fixed caps mark the ridge, the desert, two forests and the taiga. One
 * function lists these regions with sizes for a given planet; another names the land under a point
 * by testing the caps in a set order, with meadow as the remainder.
 */
import { Vector3 } from 'three';
import { smoothBetween } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';

type BiomeId = 'alpine' | 'desert' | 'forest' | 'taiga' | 'meadow';

export interface PlanetBiome {
  readonly id: BiomeId;
  readonly name: string;
  readonly normal: Vector3;
  /** m */
  readonly radius: number;
}

interface BiomeSample {
  id: BiomeId;
  name: string;
  /** 0..1 */
  weight: number;
}

/** A round piece of the sphere that counts in full near its axis and fades out towards its rim. */
export class Cap {
  private readonly rim: number;
  private readonly core: number;

  /** The angles are measured from the axis, rad. */
  constructor(
    readonly axis: Readonly<Vector3>,
    rimAngle: number,
    coreAngle: number,
  ) {
    // Cosine falls as the angle grows, so the rim is the smaller bound: for `ALPINE`, about 0.65
    // against 0.93 at the core.
    this.rim = Math.cos(rimAngle);
    this.core = Math.cos(coreAngle);
  }

  /**
   * Needs a unit direction, since the dot product is compared with cosines.
   */
  weight({ x, y, z }: Readonly<Point3>): number {
    const { axis } = this;
    return smoothBetween(this.rim, this.core, x * axis.x + y * axis.y + z * axis.z);
  }
}

const towards = (x: number, y: number, z: number): Vector3 => new Vector3(x, y, z).normalize();

export const ALPINE = new Cap(towards(-0.46, 0.65, 0.61), 0.86, 0.38);
export const DESERT = new Cap(towards(0.86, 0.04, -0.51), 1.04, 0.48);
const OAK_VALLEY = new Cap(towards(-0.32, 0.92, 0.22), 0.73, 0.28);
const GREAT_FOREST = new Cap(towards(-0.72, -0.22, 0.65), 0.73, 0.28);
export const TAIGA = new Cap(towards(0.35, -0.85, -0.4), 0.74, 0.3);

/**
 * These are the caps' own axis vectors, not copies.
 */
export const GROVES: readonly Readonly<Vector3>[] = [OAK_VALLEY.axis, GREAT_FOREST.axis, TAIGA.axis];

/** Heights from which the ridge is called by its name, and its peaks by theirs, m. */
const RIDGE_FOOT = 11;
const SNOW_LINE = 29;
const NAMES = { alpine: 'Белый хребет', desert: 'Охристая пустыня', taiga: 'Хвойное нагорье' };

const unit = new Vector3();

/**
 * The larger weight, not the sum, so an overlap of the two forests stays within 0..1.
 */
export function forestWeight(direction: Readonly<Point3>): number {
  return Math.max(OAK_VALLEY.weight(direction), GREAT_FOREST.weight(direction));
}

/**
 * Two entries share the id `forest`, so the id is no unique key.
 */
export function planetBiomes(radius: number): PlanetBiome[] {
  const biome = (id: BiomeId, name: string, { axis }: Cap, share: number): PlanetBiome => ({
    id,
    name,
    normal: axis.clone(),
    radius: share * radius,
  });
  return [
    biome('alpine', NAMES.alpine, ALPINE, 0.82),
    biome('desert', NAMES.desert, DESERT, 1.04),
    biome('forest', 'Дубовая долина', OAK_VALLEY, 0.43),
    biome('forest', 'Большой лес', GREAT_FOREST, 0.68),
    biome('taiga', NAMES.taiga, TAIGA, 0.65),
  ];
}

/** What the land under a point is called. */
export function biomeSample(point: Readonly<Point3>, height = 0): BiomeSample {
  const direction = unit.copy(point).normalize();
  const desert = DESERT.weight(direction);
  // Desert is tested first and wins wherever its weight passes 0.4, whatever the height.
  if (desert > 0.4) return { id: 'desert', name: NAMES.desert, weight: desert };
  const alpine = ALPINE.weight(direction);
  // Low ground inside the alpine cap falls through to the later tests: height 20 gives the ridge,
  // 35 its peaks, and the default 0 neither.
  if (alpine > 0.45 && height > RIDGE_FOOT) {
    return { id: 'alpine', name: height > SNOW_LINE ? 'Снежные вершины' : NAMES.alpine, weight: alpine };
  }
  const taiga = TAIGA.weight(direction);
  if (taiga > 0.4) return { id: 'taiga', name: NAMES.taiga, weight: taiga };
  const forest = forestWeight(direction);
  if (forest > 0.35) return { id: 'forest', name: 'Лесная долина', weight: forest };
  return { id: 'meadow', name: 'Луговые холмы', weight: 1 };
}
