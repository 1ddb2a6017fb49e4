import { lcgRandom } from '../../../../math/random-streams';
import { lerp, smoothRamp } from '../../../../math/scalars';
import type { MapIdentity } from '../climates';

/** The wide map's two sea bays: centre and half extents in metres. */
export const SEA_BAYS = [
  { id: 'arctic-bay', x: -365, z: -515, rx: 132, rz: 137 },
  { id: 'coast-bay', x: 365, z: 505, rx: 136, rz: 145 },
] as const;

export const BANK_TYPES = ['sand', 'gravel', 'cliff'] as const;

/** A bay with the phases that shape its rim and its shores. */
interface SeaBay {
  readonly id: string;
  readonly x: number;
  readonly z: number;
  readonly rx: number;
  readonly rz: number;
  readonly phase: number;
  readonly detailPhase: number;
  readonly kindPhase: number;
}

export interface ShoreFeature {
  /** "river" or the bay's id. */
  id: string;
  /** Metres from the water's edge; negative in the water. */
  distance: number;
  /** The bank's character in 0..1: low is a beach, high a cliff. */
  selector: number;
  /** How far into the water the bed reaches its full depth, m. */
  waterWidth: number;
  /** The bed's full depth, m. */
  depth: number;
  /** Only a river has sides: 1 is the southern bank. */
  side?: 1 | -1;
}

/** The banks shape the land up to this far from the water's edge, m. */
const BANK_REACH = 55;
const RIVER_DEPTH = 7.5;
const BAY_DEPTH = 16;
/** Beyond this many half extents a bay has no say. */
const BAY_REACH = 2.15;

const emptyFeature = (): ShoreFeature => ({ id: '', distance: 0, selector: 0, waterWidth: 0, depth: 0 });

export function riverHash(index: number, seed: number): number {
  let word = index ^ seed;
  word = Math.imul(word, 73244475);
  word = Math.imul(word ^ (word >>> 16), 73244475);
  return ((word ^ (word >>> 16)) >>> 0) / 4294967296;
}

export function riverNoise(x: number, seed: number): number {
  const left = Math.floor(x);
  return lerp(riverHash(left, seed), riverHash(left + 1, seed), smoothRamp(x - left));
}

/** How much of a beach, a gravel slope and a cliff a bank is; the same curves colour the shores. */
export function bankTypeWeights(selector: number): { sand: number; gravel: number; cliff: number } {
  const sand = 1 - smoothRamp((selector - 0.23) / 0.42);
  const cliff = smoothRamp((selector - 0.42) / 0.5);
  return { sand, cliff, gravel: Math.max(0, 1 - sand - cliff) };
}

/** The height that a bank or a bed has at a distance from the water's edge: it only ever cuts ground away. */
export function bankProfile(
  distance: number,
  height: number,
  { selector = 0, depth = RIVER_DEPTH, waterWidth = 19 }: Partial<ShoreFeature> = {},
): number {
  if (distance < 0) {
    const offshore = -distance;
    const shelf = Math.min(0.6, 0.1 * offshore);
    return Math.min(height, -lerp(shelf, depth, smoothRamp((offshore - 6) / Math.max(3, waterWidth - 6))));
  }
  const { sand, gravel, cliff } = bankTypeWeights(selector);
  const bank = 0.07 * distance * sand + 0.38 * distance * gravel + 18 * smoothRamp(distance / 9) * cliff;
  const reach = 40 + 12 * sand;
  return Math.min(height, lerp(bank, height, smoothRamp((distance - 12) / (reach - 12))));
}

/** The river across every map and the wide map's sea bays. Water stands at height 0; the features only dig. */
export class WaterFeatures {
  readonly seed: number;
  private readonly hasBays: boolean;
  private readonly seaBays: readonly SeaBay[];
  private readonly bendPhase: number;
  private readonly meanderPhase: number;
  private readonly driftPhase: number;
  private readonly widthSeed: number;
  private readonly bankSeed: number;
  // The cross-section depends on x alone. Whoever fills a grid column by column pays for it once per column.
  private sectionX = Number.NaN;
  private sectionAxis = 0;
  private sectionSlant = 1;
  private sectionWidth = 0;
  private northSelector = 0;
  private southSelector = 0;
  private readonly shore = emptyFeature();

  constructor(profile: MapIdentity, seed: number) {
    this.seed = seed >>> 0;
    this.hasBays = profile.id === 'wide';
    // The bays' phases are drawn on every map, so that a map code has the same river everywhere.
    const random = lcgRandom(this.seed ^ 87126603);
    const phase = (): number => 2 * Math.PI * random();
    this.bendPhase = phase();
    this.meanderPhase = phase();
    this.driftPhase = phase();
    this.widthSeed = Math.floor(random() * 4294967296);
    this.bankSeed = Math.floor(random() * 4294967296);
    this.seaBays = SEA_BAYS.map((bay) => ({
      ...bay,
      phase: phase(),
      detailPhase: phase(),
      kindPhase: phase(),
    }));
  }

  /** The z of the river's axis. */
  riverZ(x: number): number {
    return (
      46 * Math.sin(this.bendAngle(x)) + 18 * Math.sin(this.meanderAngle(x)) + 9 * Math.sin(0.004 * x + this.driftPhase)
    );
  }

  riverHeight(x: number, z: number, height: number): number {
    const river = this.riverFeature(x, z, this.shore);
    return river.distance < BANK_REACH ? bankProfile(river.distance, height, river) : height;
  }

  seaHeight(x: number, z: number, height: number): number {
    if (!this.hasBays) return height;
    let cut = height;
    for (const bay of this.seaBays) {
      if (!isNear(bay, x, z)) continue;
      if (Math.hypot((x - bay.x) / bay.rx, (z - bay.z) / bay.rz) < 0.6) {
        cut = Math.min(cut, -BAY_DEPTH);
        continue;
      }
      const shore = bayFeature(bay, x, z, this.shore);
      if (shore.distance < BANK_REACH) cut = bankProfile(shore.distance, cut, shore);
    }
    return cut;
  }

  /** The river or bay whose water's edge is nearest. */
  feature(x: number, z: number, out: ShoreFeature = emptyFeature()): ShoreFeature {
    this.riverFeature(x, z, out);
    if (!this.hasBays) return out;
    for (const bay of this.seaBays) {
      if (isNear(bay, x, z)) bayFeature(bay, x, z, out, Math.abs(out.distance));
    }
    return out;
  }

  bays(): SeaBay[] {
    return this.hasBays ? this.seaBays.map((bay) => ({ ...bay })) : [];
  }

  state(): { seed: number; types: string[]; gridCell: number; bays: { id: string; x: number; z: number }[] } {
    return {
      seed: this.seed,
      types: [...BANK_TYPES],
      gridCell: 5,
      bays: this.bays().map(({ id, x, z }) => ({ id, x, z })),
    };
  }

  private bendAngle(x: number): number {
    return 0.0105 * x + 0.7 + 0.48 * Math.sin(this.bendPhase);
  }

  private meanderAngle(x: number): number {
    return 0.031 * x + 2.1 + 0.4 * Math.sin(this.meanderPhase);
  }

  private takeSection(x: number): void {
    if (x === this.sectionX) return;
    const slope =
      46 * 0.0105 * Math.cos(this.bendAngle(x)) +
      18 * 0.031 * Math.cos(this.meanderAngle(x)) +
      9 * 0.004 * Math.cos(0.004 * x + this.driftPhase);
    this.sectionX = x;
    this.sectionAxis = this.riverZ(x);
    this.sectionSlant = 1 / Math.sqrt(1 + slope * slope);
    this.sectionWidth = 18 + 8 * riverNoise(0.009 * x, this.widthSeed);
    this.northSelector = riverNoise(0.008 * x - 19, this.bankSeed);
    this.southSelector = riverNoise(0.008 * x + 19, this.bankSeed);
  }

  private riverFeature(x: number, z: number, out: ShoreFeature): ShoreFeature {
    this.takeSection(x);
    out.id = 'river';
    out.side = z >= this.sectionAxis ? 1 : -1;
    out.distance = Math.abs(z - this.sectionAxis) * this.sectionSlant - this.sectionWidth;
    out.selector = out.side === 1 ? this.southSelector : this.northSelector;
    out.waterWidth = this.sectionWidth;
    out.depth = RIVER_DEPTH;
    return out;
  }
}

export function createWaterFeatures(profile: MapIdentity, seed: number): WaterFeatures {
  return new WaterFeatures(profile, seed);
}

function isNear(bay: SeaBay, x: number, z: number): boolean {
  return Math.abs(x - bay.x) < BAY_REACH * bay.rx && Math.abs(z - bay.z) < BAY_REACH * bay.rz;
}

/** Leaves `out` as it is unless the bay's edge is nearer than `nearest`. */
function bayFeature(bay: SeaBay, x: number, z: number, out: ShoreFeature, nearest = Infinity): ShoreFeature {
  const across = (x - bay.x) / bay.rx;
  const along = (z - bay.z) / bay.rz;
  const angle = Math.atan2(along, across);
  const ripple = Math.sin(5 * angle + bay.detailPhase);
  const rim = 1.24 * (1 + 0.1 * Math.sin(3 * angle + bay.phase) + 0.055 * ripple);
  const distance = (Math.sqrt(across * across + along * along) - rim) * Math.min(bay.rx, bay.rz);
  if (Math.abs(distance) >= nearest) return out;
  out.id = bay.id;
  out.side = undefined;
  out.distance = distance;
  out.selector = 0.5 + 0.5 * Math.sin(2 * angle + bay.kindPhase + 0.3 * ripple);
  out.waterWidth = BANK_REACH;
  out.depth = BAY_DEPTH;
  return out;
}
