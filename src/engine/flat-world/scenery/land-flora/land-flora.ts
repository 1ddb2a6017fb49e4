import { Color, type IUniform, Matrix4, Quaternion, Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import { lcgRandom, type RandomStream } from '../../../../math/random-streams';
import { flatLength, lerp } from '../../../../math/scalars';
import type { PointXZ } from '../../../../math/vectors';
import type { Bed, Flora, Plant } from '../../../rendering/undergrowth/flora';
import { Undergrowth } from '../../../rendering/undergrowth/undergrowth';
import type { Fields } from '../../ground/drawing/fields';
import type { LandMap, MappedLand } from '../../ground/drawing/land-map';
import type { MapSpace } from '../../ground/drawing/map-space';
import { groundNoise, latticeHash } from '../../ground/ground-noise';
import { FORM_IDS, FORMS } from './forms';
import { type Habitat, type Species, speciesAt } from './habitats';
import { LandSoil } from './land-soil';

export interface LandFloraParts {
  seed: number;
  space: MapSpace;
  grid: MappedLand;
  land: LandMap;
  fields: Fields;
  /** How far bushes and stones are seen, by quality level (m), and in what share of that the finer plants. */
  reach: readonly [number, number, number];
  fineReach: number;
  /** Seconds of any steady clock. */
  time: IUniform<number>;
  /** Where something stands or lies. */
  isCovered(x: number, z: number): boolean;
  /** Where a target must stay in sight: nothing taller than a tussock grows there. */
  isKeptLow?(x: number, z: number): boolean;
}

/** Side of the squares in which it grows, m; and the candidates along a side. */
const PLOT = 12;
const CANDIDATES = 5;
/** Plots are numbered in rows of so many, with the map's middle in the middle. */
const ROW = 1024;
/** Pieces of one form that are drawn at most. */
const CAPACITY = 3600;
/** Nothing grows deeper in the water than this, m; or where less of the ground's normal points up. */
const WADING = -0.25;
const STEEPEST = 0.72;
/** A field needs ground of whose normal so much points up, and that lies so high over the water, m. */
const ARABLE = { level: 0.86, height: 1.2 };
/** A track crushes what stands this near, m. */
const TREAD = 1.7;

const onMap = new Vector3();
const foot = new Vector3();
const east = new Vector3();
const south = new Vector3();
const size = new Vector3();
const tilt = new Quaternion();
const spin = new Quaternion();
const pose = new Matrix4();
const colour = new Color();

/** The bushes, stones, reeds, flowers and crops of a map, flat or on the globe. An x and a z are the map's. */
export class LandFlora implements Flora {
  readonly beds: Bed[];
  readonly reach: Flora['reach'];
  readonly undergrowth: Undergrowth;
  private readonly soil: LandSoil;

  constructor(private readonly parts: LandFloraParts) {
    this.reach = parts.reach;
    this.beds = FORM_IDS.map((name) => {
      const { build, sway, isBold, castsShadow } = FORMS[name];
      return { name, form: build(), capacity: CAPACITY, reach: isBold ? 1 : parts.fineReach, sway, castsShadow };
    });
    this.soil = new LandSoil(parts.grid, parts.land);
    this.undergrowth = new Undergrowth(this, parts.time);
  }

  /** Before anything grows, and once all that stands is known. */
  sowFields(houses: readonly PointXZ[], isFree: (x: number, z: number) => boolean): void {
    const { soil } = this;
    const { grid, fields } = this.parts;
    fields.sow(
      houses,
      (x, z) =>
        soil.moveTo(x, z) &&
        soil.green > 0.5 &&
        soil.level > ARABLE.level &&
        grid.terrainHeight(x, z) > ARABLE.height &&
        isFree(x, z),
    );
  }

  /** A track has passed there. */
  press(x: number, z: number): void {
    this.undergrowth.crush(this.groundAt(x, z), TREAD);
  }

  /** The grid points of this rectangle, both ends included, have moved. */
  changed(i0: number, i1: number, j0: number, j1: number): void {
    const { cell, half, halfZ } = this.parts.grid;
    const middle = this.groundAt((cell * (i0 + i1)) / 2 - half, (cell * (j0 + j1)) / 2 - halfZ);
    this.undergrowth.forget(middle, cell * (1 + flatLength(i1 - i0, j1 - j0) / 2));
  }

  visitPlots(place: Vector3, within: number, visit: (plot: number, away: number) => void): void {
    const { x, z } = this.parts.space.placeOf(place, onMap);
    for (let row = Math.floor((z - within) / PLOT); row * PLOT < z + within; row++) {
      for (let column = Math.floor((x - within) / PLOT); column * PLOT < x + within; column++) {
        const away = flatLength(gapTo(column, x), gapTo(row, z));
        if (away < within) visit((row + ROW / 2) * ROW + column + ROW / 2, away);
      }
    }
  }

  sow(plot: number, plant: Plant): void {
    const [column, row] = [(plot % ROW) - ROW / 2, Math.floor(plot / ROW) - ROW / 2];
    for (let candidate = 0; candidate < CANDIDATES ** 2; candidate++) {
      const i = column * CANDIDATES + (candidate % CANDIDATES);
      const j = row * CANDIDATES + Math.floor(candidate / CANDIDATES);
      // A stream for each, so that a crater changes nothing beside it.
      const random = lcgRandom(2 ** 32 * latticeHash(this.parts.seed + 1, i, j));
      const x = ((i + random()) * PLOT) / CANDIDATES;
      const z = ((j + random()) * PLOT) / CANDIDATES;
      const habitat = this.habitatAt(x, z);
      const species = habitat && speciesAt(habitat, random);
      if (!species || (FORMS[species.form].isTall && this.parts.isKeptLow?.(x, z))) continue;
      plant(FORM_IDS.indexOf(species.form), this.poseOf(species, x, z, random), colourOf(species, habitat, random));
    }
  }

  private groundAt(x: number, z: number): Vector3 {
    const { space, grid } = this.parts;
    return space.pointAt(x, z, grid.terrainHeight(x, z), foot);
  }

  private habitatAt(x: number, z: number): Habitat | undefined {
    const { soil } = this;
    const { seed, grid, fields, isCovered } = this.parts;
    if (!soil.moveTo(x, z) || !soil.isUntouched || soil.level < STEEPEST) return undefined;
    const height = grid.terrainHeight(x, z);
    if (height < WADING || isCovered(x, z)) return undefined;
    return {
      height,
      green: soil.green,
      snow: soil.snow,
      rock: soil.rock,
      thicket: groundNoise(seed + 2, x / 13, z / 13),
      drift: groundNoise(seed + 3, x / 10, z / 10),
      variety: groundNoise(seed + 4, x / 30, z / 30),
      crop: fields.cropAt(x, z),
      border: fields.border,
    };
  }

  private poseOf(species: Species, x: number, z: number, random: RandomStream): Matrix4 {
    const { space, grid } = this.parts;
    const { lean } = FORMS[species.form];
    const height = grid.terrainHeight(x, z);
    space.pointAt(x, z, height, foot);
    space.pointAt(x + 1, z, lerp(height, grid.terrainHeight(x + 1, z), lean), east).sub(foot);
    space.pointAt(x, z + 1, lerp(height, grid.terrainHeight(x, z + 1), lean), south).sub(foot);
    tilt.setFromUnitVectors(UP, south.cross(east).normalize());
    tilt.multiply(spin.setFromAxisAngle(UP, 2 * Math.PI * random()));
    const radius = lerp(species.size[0], species.size[1], random() ** 2);
    return pose.compose(foot, tilt, size.set(radius, radius * species.tall * (0.85 + 0.3 * random()), radius));
  }
}

function colourOf({ form, colours }: Species, { variety }: Habitat, random: RandomStream): Color {
  const pick = form === 'flowers' ? 2 * variety : random();
  return colour
    .setHex(colours[Math.floor(pick * colours.length) % colours.length]!)
    .multiplyScalar(0.85 + 0.3 * random());
}

/** From a coordinate to the nearer edge of a column or row of plots, m; nothing within it. */
function gapTo(line: number, coordinate: number): number {
  return Math.max(0, Math.abs((line + 0.5) * PLOT - coordinate) - PLOT / 2);
}
