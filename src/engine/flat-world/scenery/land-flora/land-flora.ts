import {
  Color,
  Group,
  type IUniform,
  Matrix4,
  type Object3D,
  type PerspectiveCamera,
  Quaternion,
  Vector3,
} from 'three';
import type { QualityLevel } from '../../../../catalogues/ids';
import { UP } from '../../../../math/axes';
import { lcgRandom, type RandomStream } from '../../../../math/random-streams';
import { flatLength, lerp } from '../../../../math/scalars';
import type { PointXZ } from '../../../../math/vectors';
import type { Flora, Plant } from '../../../rendering/undergrowth/flora';
import { Undergrowth } from '../../../rendering/undergrowth/undergrowth';
import type { Fields } from '../../ground/drawing/fields';
import type { LandMap, MappedLand } from '../../ground/drawing/land-map';
import type { MapSpace } from '../../ground/drawing/map-space';
import { groundNoise, latticeHash } from '../../ground/ground-noise';
import { FORMS } from './forms';
import { type Habitat, type Species, speciesAt } from './habitats';
import { LandSoil } from './land-soil';
import type { Layer } from './layers';

interface LandFloraParts {
  seed: number;
  space: MapSpace;
  grid: MappedLand;
  land: LandMap;
  fields: Fields;
  layers: readonly Layer[];
  /** Seconds of any steady clock. */
  time: IUniform<number>;
  /** Where something stands or lies. */
  isCovered(x: number, z: number): boolean;
  /** Where a target must stay in sight: nothing taller than a tussock grows there. */
  isKeptLow?(x: number, z: number): boolean;
}

/** The map has a spot for one plant in each square of this side, m. */
const SPOT = 2.4;
/** Plots are numbered in rows of so many, with the map's middle in the middle. */
const ROW = 1024;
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
export class LandFlora {
  readonly root = new Group();
  private readonly undergrowths: Undergrowth[];
  private readonly soil: LandSoil;

  constructor(private readonly parts: LandFloraParts) {
    this.soil = new LandSoil(parts.grid, parts.land);
    this.undergrowths = parts.layers.map((layer) => new Undergrowth(this.floraOf(layer), parts.time));
    this.root.add(...this.undergrowths.map(({ root }) => root));
  }

  /** Before anything grows, and once all that stands is known. */
  sowFields(houses: readonly PointXZ[], isFree: (x: number, z: number) => boolean): void {
    const { soil } = this;
    const { grid, fields } = this.parts;
    fields.sow(
      houses,
      (x, z) => soil.moveTo(x, z) && grid.terrainHeight(x, z) > ARABLE.height && isFree(x, z),
      (x, z) => soil.moveTo(x, z) && soil.green > 0.5 && soil.level > ARABLE.level,
    );
  }

  /** Once a frame, round a place of the world. A replay's scene borrows it. */
  show(scene: Object3D, focus: Vector3, quality: QualityLevel, camera: PerspectiveCamera): void {
    if (this.root.parent !== scene) scene.add(this.root);
    for (const undergrowth of this.undergrowths) undergrowth.update(focus, quality, camera);
  }

  /** A track has passed there. */
  press(x: number, z: number): void {
    const place = this.groundAt(x, z);
    for (const undergrowth of this.undergrowths) undergrowth.crush(place, TREAD);
  }

  /** The grid points of this rectangle, both ends included, have moved. */
  changed(i0: number, i1: number, j0: number, j1: number): void {
    const { cell, half, halfZ } = this.parts.grid;
    const middle = this.groundAt((cell * (i0 + i1)) / 2 - half, (cell * (j0 + j1)) / 2 - halfZ);
    const within = cell * (1 + flatLength(i1 - i0, j1 - j0) / 2);
    for (const undergrowth of this.undergrowths) undergrowth.forget(middle, within);
  }

  dispose(): void {
    for (const undergrowth of this.undergrowths) undergrowth.dispose();
  }

  private floraOf(layer: Layer): Flora {
    const side = SPOT * layer.every * layer.spots;
    return {
      beds: layer.beds,
      reach: layer.reach,
      visitPlots: (place, within, visit) => {
        const { x, z } = this.parts.space.placeOf(place, onMap);
        for (let row = Math.floor((z - within) / side); row * side < z + within; row++) {
          for (let column = Math.floor((x - within) / side); column * side < x + within; column++) {
            const away = side * flatLength(gapTo(column, x / side), gapTo(row, z / side));
            if (away < within) visit((row + ROW / 2) * ROW + column + ROW / 2, away);
          }
        }
      },
      sow: (plot, plant) => this.sow(layer, (plot % ROW) - ROW / 2, Math.floor(plot / ROW) - ROW / 2, plant),
    };
  }

  private sow({ every, spots, scale, bedOf }: Layer, column: number, row: number, plant: Plant): void {
    for (let spot = 0; spot < spots * spots; spot++) {
      const i = every * (column * spots + (spot % spots));
      const j = every * (row * spots + Math.floor(spot / spots));
      // A stream for each, so that a crater changes nothing beside it.
      const random = lcgRandom(2 ** 32 * latticeHash(this.parts.seed + 1, i, j));
      const x = (i + random()) * SPOT;
      const z = (j + random()) * SPOT;
      const habitat = this.habitatAt(x, z);
      const species = habitat && speciesAt(habitat, random);
      if (!species || (FORMS[species.form].isTall && this.parts.isKeptLow?.(x, z))) continue;
      const bed = bedOf(species.form);
      if (bed !== undefined) plant(bed, this.poseOf(species, x, z, scale, random), colourOf(species, habitat, random));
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
      desert: soil.desert,
      crest: soil.crest,
      thicket: groundNoise(seed + 2, x / 13, z / 13),
      drift: groundNoise(seed + 3, x / 10, z / 10),
      variety: groundNoise(seed + 4, x / 30, z / 30),
      crop: fields.cropAt(x, z),
      border: fields.border,
    };
  }

  private poseOf(species: Species, x: number, z: number, scale: number, random: RandomStream): Matrix4 {
    const { space, grid } = this.parts;
    const { lean } = FORMS[species.form];
    const height = grid.terrainHeight(x, z);
    space.pointAt(x, z, height, foot);
    space.pointAt(x + 1, z, lerp(height, grid.terrainHeight(x + 1, z), lean), east).sub(foot);
    space.pointAt(x, z + 1, lerp(height, grid.terrainHeight(x, z + 1), lean), south).sub(foot);
    tilt.setFromUnitVectors(UP, south.cross(east).normalize());
    tilt.multiply(spin.setFromAxisAngle(UP, 2 * Math.PI * random()));
    const radius = scale * lerp(species.size[0], species.size[1], random() ** 2);
    return pose.compose(foot, tilt, size.set(radius, radius * species.tall * (0.85 + 0.3 * random()), radius));
  }
}

function colourOf({ form, colours }: Species, { variety }: Habitat, random: RandomStream): Color {
  const pick = form === 'flowers' ? 2 * variety : random();
  return colour
    .setHex(colours[Math.floor(pick * colours.length) % colours.length]!)
    .multiplyScalar(0.85 + 0.3 * random());
}

/** From a coordinate to the nearer edge of a column or row of plots, both in plots; nothing within it. */
function gapTo(line: number, coordinate: number): number {
  return Math.max(0, Math.abs(line + 0.5 - coordinate) - 0.5);
}
