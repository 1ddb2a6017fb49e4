/*
 * Scatters plants over the planet in a way that can be repeated for any plot. The constructor
 * spreads plot middles over the sphere and sizes a bed for each species; `visitPlots` then reports
 * the plots near a point, and `sow` passes the plants of one plot to a callback. Module-level
 * scratch objects carry each spot's place, pose and colour, so the work on one spot must end
 * before the next begins.
 */
import { Color, Matrix4, Quaternion, Vector3 } from 'three';
import type { Bed, Flora, Plant } from '../../../../../engine/library';
import { attitudeOf, fromLevel } from '../../../../../math/attitude';
import { fibonacciDirection } from '../../../../../math/golden-spiral';
import { lcgRandom, type RandomStream } from '../../../../../math/random-streams';
import { lerp } from '../../../../../math/scalars';
import { type PlanetTopography, WATER_LEVEL } from '../../../../planet-trajectory';
import type { LivingGround } from '../ground-finish';
import { plantFinish } from './plant-finish';
import { readSoil, type Soil, SPECIES } from './species';

/** Ground for each plot in m², and how far its plants stray from its middle in m. */
const PLOT = { area: 100, reach: 7 };
/** By quality level: how far it grows round the point in view, m. */
const REACH = [48, 68, 84] as const;
const SEED = 90_001;

/**
 * Both are asked about points measured from the planet's centre.
 */
interface FloraSite {
  isKeptClear(point: Vector3): boolean;
  isLiquid(point: Vector3): boolean;
}

/**
 * In the same order as the beds built from `SPECIES`, so one index serves both.
 */
const KINDS = Object.values(SPECIES);

/**
 * `plant` is handed `pose` and `colour` themselves, which the next spot overwrites, so it must
 * copy what it keeps.
 */
const up = new Vector3();
const direction = new Vector3();
const offset = new Vector3();
const place = new Vector3();
const size = new Vector3();
const turn = new Quaternion();
const pose = new Matrix4();
const colour = new Color();
const soil: Soil = { turf: 0, wood: 0, desert: 0, stone: 0, drift: 0 };

/** The planet's grass, ferns, blooms and stones: a bed for each species, in round plots that overlap. */
export class PlanetFlora implements Flora {
  readonly reach = REACH;
  readonly beds: Bed[];
  /** Unit directions, evenly over the sphere. */
  private readonly plots: Vector3[];

  constructor(
    private readonly radius: number,
    private readonly topography: Pick<PlanetTopography, 'height' | 'color'>,
    ground: LivingGround['live'],
    private readonly site: FloraSite,
  ) {
    const count = Math.round((4 * Math.PI * radius ** 2) / PLOT.area);
    this.plots = Array.from({ length: count }, (_, index) => fibonacciDirection(index, count));
    this.beds = Object.entries(SPECIES).map(([name, species]) => {
      // Room for the widest quality level with a tenth to spare. At a species reach of 1 that is
      // 287 plots, for 91 m round the point.
      const plots = Math.ceil((1.1 * Math.PI * (species.reach * REACH[2] + PLOT.reach) ** 2) / PLOT.area);
      return {
        name: `cell-planet-${name}`,
        form: species.form(false),
        farForm: species.form(true),
        capacity: plots * species.tries,
        reach: species.reach,
        sway: species.sway,
        finish: plantFinish(ground, !species.colours),
      };
    });
  }

  /**
   * `away` runs to the plot's edge, not its middle: 20 m to the middle gives 13, and a plot right
   * at the point gives -7.
   */
  visitPlots(near: Vector3, within: number, visit: (plot: number, away: number) => void): void {
    const { plots, radius } = this;
    // A cosine falls as distance grows, so far plots are dropped without an `acos`.
    const least = Math.cos((within + PLOT.reach) / radius);
    up.copy(near).normalize();
    for (let plot = 0; plot < plots.length; plot++) {
      const nearness = plots[plot]!.dot(up);
      if (nearness > least) visit(plot, radius * Math.acos(Math.min(1, nearness)) - PLOT.reach);
    }
  }

  /**
   * The seed depends on the plot alone, so a plot comes back with the same plants. One stream runs
   * through all species, so changing the tries or order of one alters those after it.
   */
  sow(plot: number, plant: Plant): void {
    const random = lcgRandom(Math.imul(SEED + plot, 2_654_435_761) >>> 0);
    for (let bed = 0; bed < KINDS.length; bed++) this.sowBed(bed, this.plots[plot]!, random, plant);
  }

  private sowBed(bed: number, middle: Vector3, random: RandomStream, plant: Plant): void {
    const { radius, topography, site } = this;
    const species = KINDS[bed]!;
    for (let spot = 0; spot < species.tries; spot++) {
      const angle = 2 * Math.PI * random();
      fromLevel(middle, Math.cos(angle), 0, Math.sin(angle), offset);
      // The square root spreads spots evenly over the disc instead of crowding its middle.
      const { x, y, z } = direction
        .copy(middle)
        .addScaledVector(offset, (PLOT.reach * Math.sqrt(random())) / radius)
        .normalize();
      const height = topography.height(direction);
      const chance = species.chance(readSoil(direction, topography.color(direction, height, colour), soil));
      place.copy(direction).multiplyScalar(radius + height - 0.05);
      // A chance of 1 or more always passes, as the random number stays below 1.
      if (random() >= chance || site.isKeptClear(place)) continue;
      const isUnderWater = height < WATER_LEVEL && soil.turf < 1 && site.isLiquid(place);
      // Floating species are kept to water and the others to land.
      if (isUnderWater !== Boolean(species.floats)) continue;
      if (isUnderWater) place.setLength(radius + WATER_LEVEL);
      // Poor spots grow smaller plants: a chance of 0.1 reaches at most half way from least to
      // greatest, and 0.6 opens the full range.
      size.setScalar(lerp(species.height[0], species.height[1], random() * Math.min(1, 0.4 + chance)));
      pose.compose(place, attitudeOf(direction, offset, turn), size);
      const palette = species.colours;
      // The index drifts slowly with direction, so neighbours match, and the random half frays the
      // borders. Adding 40 keeps it positive.
      if (palette) colour.copy(palette[Math.floor(40 + 9 * x + 7 * y + 11 * z + 0.5 * random()) % palette.length]!);
      // Without a palette, `colour` still holds the ground's colour here.
      plant(bed, pose, colour.multiplyScalar(0.88 + 0.3 * random()));
    }
  }
}
