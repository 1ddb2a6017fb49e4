/*
 * Works out the ground at a place by turning noise, climate, shore, slope and disturbance into
 * shares of grass, sand, rock and wet ground. Those shares then mix the palette colours and the
 * grip, drag and grain of the materials, so paint and driving agree. Snow and shade go over the
 * mixed colour, and a road skips all of this. Results are written into an object that the caller
 * may reuse, while the sampler keeps its own scratch objects for climate and shore, so each call
 * overwrites what the last one left there.
 */
import { inLinearLight } from '../../../math/colours';
import { clamp, lerp, smoothRamp } from '../../../math/scalars';
import type { Triple } from '../../../math/vectors';
import { type BiomeWeights, biomeWeights, type ClimateId, type MapIdentity } from './climates';
import {
  BARE_GROUND,
  GROUND_MATERIALS,
  GROUND_PALETTES,
  type GroundKind,
  type GroundPalette,
  ROAD_COLOUR,
  SNOW_COLOUR,
} from './ground-materials';
import { groundNoise } from './ground-noise';
import type { ShoreFeature, WaterFeatures } from './water/water-features';

export interface GroundSample {
  kind: GroundKind;
  /** Shown to the player. */
  name: string;
  /** Shares of grass, sand, rock and wet ground; all 0 on a road. */
  weights: [number, number, number, number];
  color: Triple;
  grip: number;
  drag: number;
  grain: number;
}

interface GroundSampleOptions {
  road?: boolean;
  /** How far the ground has moved from its generated height, m. */
  disturbed?: number;
}

const CLIMATE_IDS = Object.keys(GROUND_PALETTES) as ClimateId[];
const CLASSIC_PALETTE = GROUND_PALETTES.temperate;
/** The classic map is painted in linear light, which makes it deeper. */
const DEEP_PALETTE: GroundPalette = {
  grass: inLinearLight(CLASSIC_PALETTE.grass),
  sand: inLinearLight(CLASSIC_PALETTE.sand),
  rock: inLinearLight(CLASSIC_PALETTE.rock),
  wet: inLinearLight(CLASSIC_PALETTE.wet),
};
/** Where snow begins, m. */
const SNOW_LINE = { classic: 55, wide: 72 };

export const emptyGroundSample = (): GroundSample => ({
  kind: 'grass',
  name: '',
  weights: [0, 0, 0, 0],
  color: [0, 0, 0],
  grip: 0,
  drag: 0,
  grain: 0,
});

/** Says what the ground of a map is like at a place: its material, its colour and how it drives. */
export class GroundSampler {
  readonly seed: number;
  private readonly isClassic: boolean;
  /**
   * Starts as purely temperate and stays so on the classic map, which never hands it to
   * `biomeWeights`; on other maps it is scratch space for each call.
   */
  private readonly climate: BiomeWeights = { arctic: 0, desert: 0, temperate: 1, coast: 0 };
  private readonly shore: ShoreFeature = { id: '', distance: 0, selector: 0, waterWidth: 0, depth: 0 };

  constructor(
    profile: MapIdentity,
    seed: number,
    private readonly water?: Pick<WaterFeatures, 'feature'>,
  ) {
    // Makes the seed an unsigned 32-bit number: −1 becomes 4294967295.
    this.seed = seed >>> 0;
    this.isClassic = profile.id === 'classic';
  }

  /** `height` is metres above the water, `slope` 1 − |normal y|. */
  sample(
    x: number,
    z: number,
    height: number,
    slope: number,
    { road = false, disturbed = 0 }: GroundSampleOptions = {},
    out: GroundSample = emptyGroundSample(),
  ): GroundSample {
    // Leaves before place, height or slope are read, so `GroundFaces.pave` can pass zeros for
    // them. A road gets neither snow nor shade.
    if (road) return writeRoad(out);
    const climate = this.isClassic ? this.climate : biomeWeights(x, z, this.climate);
    const { desert, arctic } = climate;
    // Each patch noise has its own seed, so the three patterns do not coincide. Sand patches are
    // about 53 units wide; their ramp's argument is 0 at noise 0.42 and 1 at 0.72.
    const sandPatch = smoothRamp((groundNoise(this.seed ^ 1792285019, x / 53, z / 53) - 0.42) / 0.3);
    const rockPatch = smoothRamp((groundNoise(this.seed ^ 1098601417, x / 87, z / 87) - 0.71) / 0.17);
    const wetPatch = smoothRamp((groundNoise(this.seed ^ 792397677, x / 39, z / 39) - 0.64) / 0.22);
    // With a patch value of 0.5, sand is 0.29 outside the desert and 0.825 deep within it.
    let sand = lerp(0.58 * sandPatch, 0.65 + 0.35 * sandPatch, desert);
    // The larger of the two counts, not their sum, so a steep rock patch cannot exceed 1.
    let rock = Math.max(smoothRamp((slope - 0.28) / 0.32), 0.65 * rockPatch);
    let wet = 0;
    let beach = 0;
    if (this.water) {
      const shore = this.water.feature(x, z, this.shore);
      // A beach must be both near the water and low: the first factor fades out 24 m from the
      // shore, the second between heights 1 and 7.
      beach = smoothRamp((24 - shore.distance) / 24) * smoothRamp((7 - height) / 6);
      // The shore's selector decides what a beach is made of: low values give sand, high ones
      // rock.
      sand = lerp(sand, 1 - smoothRamp((shore.selector - 0.23) / 0.42), beach);
      rock = Math.max(rock, beach * smoothRamp((shore.selector - 0.42) / 0.5) * 0.85);
      wet = height < 0 ? 1 : smoothRamp((2.4 - height) / 2.4) * smoothRamp((18 - Math.max(0, shore.distance)) / 18);
    }
    // Damp hollows away from the shore, which also occur without water features. Full arctic
    // leaves 0.3 of them, full desert none.
    wet = Math.max(wet, smoothRamp((8 - height) / 7) * wetPatch * 0.6 * (1 - desert) * (1 - 0.7 * arctic));
    // Has to follow both sources of wetness, because slopes drain them alike, the bed under water
    // included.
    wet *= 1 - smoothRamp((slope - 0.07) / 0.2);
    const churned = smoothRamp(disturbed / 0.9);
    sand = lerp(sand, Math.max(sand, 0.68), churned);

    // Wet ground takes its share first, rock a part of the rest, and sand and grass divide what
    // remains, so the four add up to 1. Wet 0.2, rock 0.5 and sand 0.25 give grass 0.3, sand 0.1,
    // rock 0.4 and wet 0.2.
    const grassShare = (1 - wet) * (1 - rock) * (1 - sand);
    const sandShare = (1 - wet) * (1 - rock) * sand;
    const rockShare = (1 - wet) * rock;
    if (this.isClassic) writeClassicColour(out.color, grassShare, sandShare, rockShare, wet, 0.85 * beach);
    else writeClimateColour(out.color, climate, grassShare, sandShare, rockShare, wet);
    // Ten metres under water leave 0.73 of the brightness, and from about 15 m down it stays at
    // 0.6. Churning darkens dry land alone, by up to a quarter.
    const shade = height < 0 ? 1 - Math.min(0.4, 0.027 * -height) : 1 - 0.25 * churned;
    weather(out.color, this.summitSnow(height, desert), shade);
    writeMaterial(out, grassShare, sandShare, rockShare, wet);
    // Must come after `writeMaterial`, which sets the name. `GroundFaces` recognises bare ground
    // by this name.
    if (churned > 0.6) out.name = BARE_GROUND;
    return out;
  }

  /** How much of a place lies under snow, 0 to 1: the arctic, and the summits outside the desert. */
  snowAt(x: number, z: number, height: number): number {
    const { arctic, desert } = this.isClassic ? this.climate : biomeWeights(x, z, this.climate);
    // `sample` whitens by the summit part alone, as the arctic already enters its colour through
    // the palette.
    return Math.max(arctic, this.summitSnow(height, desert));
  }

  private summitSnow(height: number, desert: number): number {
    // On the classic map the ramp's argument is 0 at 55 m, 0.5 at 61 m and 1 at 67 m.
    return smoothRamp((height - (this.isClassic ? SNOW_LINE.classic : SNOW_LINE.wide)) / 12) * (1 - desert);
  }
}

export function createGroundSampler(
  profile: MapIdentity,
  seed: number,
  water?: Pick<WaterFeatures, 'feature'>,
): GroundSampler {
  return new GroundSampler(profile, seed, water);
}

function writeRoad(out: GroundSample): GroundSample {
  const { name, grip, drag, grain } = GROUND_MATERIALS.road;
  out.weights.fill(0);
  // Copied number by number: `out.color` is changed in place by later samples, which would spoil a
  // shared constant.
  out.color[0] = ROAD_COLOUR[0];
  out.color[1] = ROAD_COLOUR[1];
  out.color[2] = ROAD_COLOUR[2];
  return Object.assign(out, { kind: 'road', name, grip, drag, grain });
}

function add(color: Triple, paint: Readonly<Triple>, share: number): void {
  color[0] += paint[0] * share;
  color[1] += paint[1] * share;
  color[2] += paint[2] * share;
}

function writeClimateColour(
  color: Triple,
  climate: BiomeWeights,
  grass: number,
  sand: number,
  rock: number,
  wet: number,
): void {
  // `add` accumulates, and a reused sample still holds its last colour.
  color.fill(0);
  for (const id of CLIMATE_IDS) {
    const share = climate[id];
    if (share === 0) continue;
    const palette = GROUND_PALETTES[id];
    add(color, palette.grass, share * grass);
    add(color, palette.sand, share * sand);
    add(color, palette.rock, share * rock);
    add(color, palette.wet, share * wet);
  }
}

/** Sand and rock pale toward the water, so that the shores shine. */
function writeClassicColour(
  color: Triple,
  grass: number,
  sand: number,
  rock: number,
  wet: number,
  paleness: number,
): void {
  color.fill(0);
  add(color, DEEP_PALETTE.grass, grass);
  add(color, DEEP_PALETTE.wet, wet);
  add(color, DEEP_PALETTE.sand, sand * (1 - paleness));
  add(color, CLASSIC_PALETTE.sand, sand * paleness);
  add(color, DEEP_PALETTE.rock, rock * (1 - paleness));
  add(color, CLASSIC_PALETTE.rock, rock * paleness);
}

function weather(color: Triple, snow: number, shade: number): void {
  // Snow comes before shade, so snow on churned ground darkens too.
  color[0] = clamp(lerp(color[0], SNOW_COLOUR[0], snow) * shade, 0, 1);
  color[1] = clamp(lerp(color[1], SNOW_COLOUR[1], snow) * shade, 0, 1);
  color[2] = clamp(lerp(color[2], SNOW_COLOUR[2], snow) * shade, 0, 1);
}

function writeMaterial(out: GroundSample, grass: number, sand: number, rock: number, wet: number): void {
  const largest = Math.max(grass, sand, rock, wet);
  // On a tie the earlier kind wins: equal grass and sand count as grass.
  out.kind = grass === largest ? 'grass' : sand === largest ? 'sand' : rock === largest ? 'rock' : 'wet';
  out.name = GROUND_MATERIALS[out.kind].name;
  out.weights[0] = grass;
  out.weights[1] = sand;
  out.weights[2] = rock;
  out.weights[3] = wet;
  const { grass: turf, sand: dune, rock: stone, wet: mire } = GROUND_MATERIALS;
  // Half grass and half sand give grip 0.92 and drag 0.041.
  out.grip = turf.grip * grass + dune.grip * sand + stone.grip * rock + mire.grip * wet;
  out.drag = turf.drag * grass + dune.drag * sand + stone.drag * rock + mire.drag * wet;
  out.grain = turf.grain * grass + dune.grain * sand + stone.grain * rock + mire.grain * wet;
}
