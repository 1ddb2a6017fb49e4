import { Color, Vector3 } from 'three';
import { lerp, smoothBetween, smoothRamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { ALPINE, biomeSample, DESERT, forestWeight, GROVES, type PlanetBiome, planetBiomes, TAIGA } from './biomes';
import { type LakeDistrict, WATER_LEVEL } from './districts';
import { emptyLakeSample, type LakeSample, sampleLake, WIDEST_BAY } from './lakes';
import { Landforms } from './landforms';
import type { PlanetLocations } from './locations';
import { emptyRiverSample, RIVER_BANK, RIVER_DEPTH, River, type RiverSample } from './river';
import { CELL_PLANET_DEFAULTS } from './settings';

/** Height and colour of a ground for unit directions; heights are metres above the base radius. */
export interface HeightRecord {
  /** The direction comes as a record: three numbers handed down a chain of calls would each be put on the heap. */
  height(direction: Vector3): number;
  color(direction: Vector3, height: number, out: Color): Color;
  readonly minHeight: number;
  readonly maxHeight: number;
}

const { routeHalfWidth, routeBlend, arrivalClearance } = CELL_PLANET_DEFAULTS;

const PALETTE = {
  meadow: new Color(0x8ba45b),
  forest: new Color(0x416548),
  taiga: new Color(0x687e76),
  desert: new Color(0xd9ad65),
  sand: new Color(0xc6b987),
  rock: new Color(0x777c80),
  snow: new Color(0xf1f3ee),
};

/** How far from the water the land begins to fall towards it, m. */
const RIVER_VALLEY = 13;
const LAKE_BANK = 5;
const LAKE_BEACH = 3;
/** Sand fades into grass over twice this, about one cell of the mesh: a sharp edge would be drawn as a saw, m. */
const SAND_FADE = 2;
/** The level ground round the arrival point of a planet without a carved route, m. */
const SMALL_ARRIVAL = 11;

const unit = new Vector3();
const lake = emptyLakeSample();
const stream = emptyRiverSample();

/** The ground of a lightweight planet in closed form. `height` allocates nothing: a patch asks it thousands of times. */
export class PlanetTopography implements HeightRecord {
  readonly minHeight = -12;
  readonly maxHeight = 44;
  readonly biomes: readonly PlanetBiome[];
  readonly groves = GROVES;
  readonly biomeSample = biomeSample;
  /** What the seed turns all waves by, rad. */
  readonly phase: number;
  readonly landformScale: number;
  /** Whether the route is carved. */
  readonly route: boolean;
  private readonly landforms: Landforms;
  private readonly river: River;
  /** With the cosine of the angle beyond which each leaves the land alone. */
  private readonly lakes: readonly { district: LakeDistrict; reach: number }[];
  /** The route only swings to −x: beyond this x it leaves the land alone. */
  private readonly routeReach: number;
  /** 1 − y where the relief has its full height. */
  private readonly arrivalDrop: number;

  constructor(
    private readonly radius: number,
    seed: number,
    private readonly locations: PlanetLocations,
  ) {
    // The product is rounded to a double before it is reduced; `Math.imul` would give other planets for large seeds.
    this.phase = (((seed * 2654435761) >>> 0) / 2 ** 32) * 2 * Math.PI;
    this.route = locations.expanded;
    this.landformScale = this.route ? radius / 100 : 1;
    this.biomes = planetBiomes(radius);
    this.landforms = new Landforms(this.phase, radius / this.landformScale, this.route);
    this.river = new River(radius, this.phase);
    this.lakes = locations.lakes.map((district) => {
      const { water } = district;
      // A reach that ended on the bank of a long bay would leave a step in the ground.
      const farthestBank = (water.radius * WIDEST_BAY + LAKE_BANK) * Math.max(...water.aspect);
      return { district, reach: Math.cos(farthestBank / radius) };
    });
    this.routeReach = this.route ? Math.sin((routeHalfWidth + routeBlend) / radius) : Number.NEGATIVE_INFINITY;
    this.arrivalDrop = 1 - Math.cos((this.route ? arrivalClearance : SMALL_ARRIVAL) / radius);
  }

  /** Most driving is done on the arrival's level ground and on the route, where the land's own height is not asked. */
  height(direction: Readonly<Point3>): number {
    const { x, y, z } = direction;
    const relief = smoothRamp((1 - y) / this.arrivalDrop);
    if (relief === 0) return 0;
    if (x >= this.routeReach) return relief * this.landHeight(direction);
    const phase = Math.atan2(z, y);
    const land = smoothRamp((this.locations.meridian.distance(x, phase) - routeHalfWidth) / routeBlend);
    if (land === 1) return relief * this.landHeight(direction);
    const road = 0.25 * Math.sin(2 * phase + this.phase);
    return relief * (land === 0 ? road : lerp(road, this.landHeight(direction), land));
  }

  riverSample(direction: Readonly<Point3>): RiverSample {
    return this.river.sample(unit.copy(direction).normalize(), emptyRiverSample());
  }

  color(direction: Readonly<Point3>, height: number, out = new Color()): Color {
    const { x, y, z } = direction;
    const mottle = 0.5 + 0.5 * Math.sin(75 * x + 32 * z + this.phase) * Math.sin(63 * y - 47 * z);
    out.copy(PALETTE.meadow);
    out.lerp(PALETTE.forest, 0.85 * forestWeight(direction));
    out.lerp(PALETTE.taiga, 0.75 * TAIGA.weight(direction));
    out.lerp(PALETTE.desert, DESERT.weight(direction));
    out.lerp(PALETTE.sand, 0.82 * (1 - smoothBetween(-SAND_FADE, SAND_FADE, this.pastShore(direction))));
    if (x < this.routeReach) {
      const distance = this.locations.meridian.distance(x, Math.atan2(z, y));
      out.lerp(PALETTE.sand, 0.68 * (1 - smoothBetween(0.7 * routeHalfWidth, routeHalfWidth + 2, distance)));
    }
    out.lerp(PALETTE.rock, smoothBetween(9, 23, height) * ALPINE.weight(direction));
    out.lerp(PALETTE.snow, smoothBetween(28 + 3 * mottle, 36, height));
    return out.multiplyScalar(0.94 + 0.12 * mottle);
  }

  /** With river and lakes cut into it. */
  private landHeight(direction: Readonly<Point3>): number {
    const { river, lakes } = this;
    let height = this.landforms.height(direction);
    if (river.mayBeWithin(direction.x, RIVER_VALLEY)) {
      const { width, distance } = river.sample(direction, stream);
      height = lerp(WATER_LEVEL - RIVER_DEPTH, height, smoothBetween(width + 1, width + RIVER_VALLEY, distance));
    }
    for (let index = 0; index < lakes.length; index++) {
      const water = this.lakeAt(index, direction);
      if (water) height = lerp(-water.depth, height, smoothBetween(0, LAKE_BANK, water.distanceToShore));
    }
    return height;
  }

  /** How far inland from the nearest sandy shore, m; negative on it, infinite far from all water. */
  private pastShore(direction: Readonly<Point3>): number {
    let least = Number.POSITIVE_INFINITY;
    if (this.river.mayBeWithin(direction.x, RIVER_BANK + SAND_FADE)) {
      const { distance, width } = this.river.sample(direction, stream);
      least = distance - width - RIVER_BANK;
    }
    for (let index = 0; index < this.lakes.length; index++) {
      const water = this.lakeAt(index, direction);
      if (water) least = Math.min(least, water.distanceToShore - LAKE_BEACH);
    }
    return least;
  }

  /** Nothing beyond the lake's reach; the record is reused. */
  private lakeAt(index: number, direction: Readonly<Point3>): LakeSample | undefined {
    const { district, reach } = this.lakes[index]!;
    const { normal } = district;
    if (normal.dot(direction) < reach) return undefined;
    return sampleLake(district, this.radius, direction, lake);
  }
}

export function planetTopography(radius: number, seed: number, locations: PlanetLocations): PlanetTopography {
  return new PlanetTopography(radius, seed, locations);
}
