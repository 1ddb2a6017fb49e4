import type { WorldProfile } from '../../../catalogues/maps';
import { positionRandom, type RandomStream } from '../../../math/random-streams';
import type { PointXZ } from '../../../math/vectors';
import type { MapSurvey } from '../../contracts/flat-terrain';
import { type ClimateId, climateAt } from '../ground/climates';
import type { NaturePropSpot, NaturePropType } from './nature-prop-types';

interface NaturePropMap extends Pick<MapSurvey, 'height' | 'normal' | 'railDistance' | 'free'> {
  profile: Readonly<WorldProfile>;
  seed: number;
  /** The player's. */
  start: PointXZ;
  /** Places of people, who leave things about. */
  sites?: readonly (PointXZ & { r?: number })[];
}

const SALT = 5774007;
const LEFT_ABOUT = ['crate', 'barrel', 'bench', 'pot', 'wheelbarrow', 'sign'] as const;
/** Share of all props that stand round sites. */
const AT_SITES = 0.48;
const TRIES_PER_SITE = 24;
const REEDS = 3;
const REED_TRIES = 2000;
const TRIES_PER_PROP = 45;
/** Reeds grow near the water, m above it. */
const HIGHEST_REEDS = 7;

const growing: Readonly<Record<ClimateId, readonly NaturePropType[]>> = {
  arctic: ['stump', 'logs', 'boulder'],
  desert: ['boulder', 'barrel', 'sign'],
  coast: ['bush', 'reeds', 'logs', 'boulder'],
  temperate: ['bush', 'stump', 'logs', 'reeds', 'boulder'],
};

/** Scatters props over the map. It has a random stream of its own, so the rest of the map never notices. */
export function placeNatureProps(map: NaturePropMap): NaturePropSpot[] {
  const placer = new PropPlacer(map, map.profile.id === 'classic' ? 52 : 100);
  placer.furnishSites();
  placer.growReeds();
  placer.growByClimate();
  return placer.spots;
}

class PropPlacer {
  readonly spots: NaturePropSpot[] = [];
  private readonly random: RandomStream;
  private readonly half: number;
  private readonly halfZ: number;

  constructor(
    private readonly map: NaturePropMap,
    private readonly budget: number,
  ) {
    this.random = positionRandom(map.seed, 0, 0, SALT);
    this.half = map.profile.width / 2;
    this.halfZ = map.profile.depth / 2;
  }

  /** Each kind of thing in turn; one that finds no room stays next in line. */
  furnishSites(): void {
    let next = 0;
    for (const { x, z, r = 20 } of this.map.sites ?? []) {
      for (let attempt = 0; attempt < TRIES_PER_SITE && this.spots.length < AT_SITES * this.budget; attempt++) {
        const angle = 2 * Math.PI * this.random();
        const away = r + 5 + 17 * this.random();
        const type = LEFT_ABOUT[next % LEFT_ABOUT.length]!;
        if (this.place(x + away * Math.sin(angle), z + away * Math.cos(angle), type)) next++;
      }
    }
  }

  growReeds(): void {
    let grown = 0;
    for (let attempt = 0; attempt < REED_TRIES && grown < REEDS; attempt++) {
      const { x, z } = this.anywhere();
      const height = this.map.height(x, z);
      // Frost and drought leave no reeds in the north of the wide map.
      const isNorth = this.map.profile.id !== 'classic' && z < 0;
      if (height < 1.4 || height > HIGHEST_REEDS || isNorth) continue;
      if (this.place(x, z, 'reeds')) grown++;
    }
  }

  growByClimate(): void {
    for (let attempt = 0; attempt < TRIES_PER_PROP * this.budget && this.spots.length < this.budget; attempt++) {
      const { x, z } = this.anywhere();
      const types = growing[climateAt(this.map.profile, x, z).id];
      const type = types[Math.floor(this.random() * types.length)]!;
      const isTooDry = type === 'reeds' && this.map.height(x, z) >= HIGHEST_REEDS;
      this.place(x, z, isTooDry ? 'bush' : type);
    }
  }

  private anywhere(): PointXZ {
    const x = (2 * this.random() - 1) * (this.half - 15);
    return { x, z: (2 * this.random() - 1) * (this.halfZ - 15) };
  }

  private place(x: number, z: number, type: NaturePropType): boolean {
    if (!this.isFit(x, z)) return false;
    const y = this.map.height(x, z) + 0.06;
    this.spots.push({ x, y, z, type, yaw: 2 * Math.PI * this.random(), seed: this.map.seed });
    return true;
  }

  private isFit(x: number, z: number): boolean {
    const { height, normal, railDistance, free, start } = this.map;
    return (
      Math.abs(x) <= this.half - 10 &&
      Math.abs(z) <= this.halfZ - 10 &&
      height(x, z) >= 1.4 &&
      normal(x, z).y >= 0.88 &&
      railDistance(x, z) >= 13 &&
      Math.hypot(x - start.x, z - start.z) >= 28 &&
      free(x, z, 3) &&
      this.spots.every((spot) => Math.hypot(x - spot.x, z - spot.z) >= 6)
    );
  }
}
