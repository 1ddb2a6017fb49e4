import { Color, Group, InstancedMesh, Matrix4, type Object3D, Quaternion, Vector3, Vector4 } from 'three';
import type { QualityLevel } from '../../../../../catalogues/ids';
import { attitudeOf, fromLevel } from '../../../../../math/attitude';
import { fibonacciDirection } from '../../../../../math/golden-spiral';
import { emptyList } from '../../../../../math/lists';
import { lcgRandom, type RandomStream } from '../../../../../math/random-streams';
import { lerp } from '../../../../../math/scalars';
import { sendFirst } from '../../../../../models/kit/send-first';
import { type PlanetTopography, WATER_LEVEL } from '../../../../planet-trajectory';
import type { LivingGround } from '../ground-finish';
import { plantMaterial } from './plant-material';
import { readSoil, type Soil, SPECIES, type Species } from './species';

/** Ground for each plot in m², and how far its plants stray from its middle in m. */
const PLOT = { area: 100, reach: 7 };
/** By quality level: how far it grows round the point in view, m. */
const REACH = [48, 68, 84] as const;
/** The plots are looked over again after this way, m. */
const STRIDE = 4;
/** So many plots are remembered; behind the tank they are forgotten. */
const MOST_PLOTS = 600;
/** A leap to another place is made up for over several pictures. */
const NEW_PLOTS_IN_PICTURE = 40;
const SEED = 90_001;

export interface UndergrowthSite {
  isKeptClear(point: Vector3): boolean;
  isLiquid(point: Vector3): boolean;
}

/** One species in one plot, ready for the graphics card. */
interface Stand {
  readonly matrices: Float32Array;
  readonly colours: Float32Array;
}

const direction = new Vector3();
const offset = new Vector3();
const place = new Vector3();
const size = new Vector3();
const turn = new Quaternion();
const pose = new Matrix4();
const colour = new Color();
const soil: Soil = { turf: 0, wood: 0, desert: 0, stone: 0, drift: 0 };

/** Grass, ferns, blooms and stones round the point in view, one draw for each species. Nothing of it can be hit. */
export class Undergrowth {
  readonly root = new Group();
  private readonly beds: { species: Species; mesh: InstancedMesh }[];
  /** Unit directions, evenly over the sphere. */
  private readonly plots: Vector3[];
  /** By plot: a stand for each bed. */
  private readonly grown = new Map<number, Stand[]>();
  /** Plots just beyond the reach. One is sown in each quiet picture, so that no single picture pays for them all. */
  private readonly coming: number[] = [];
  private readonly focus = { value: new Vector4() };
  private readonly grownAt = new Vector4();

  constructor(
    scene: Object3D,
    private readonly radius: number,
    private readonly topography: Pick<PlanetTopography, 'height' | 'color'>,
    ground: LivingGround['live'],
    private readonly site: UndergrowthSite,
  ) {
    const count = Math.round((4 * Math.PI * radius ** 2) / PLOT.area);
    this.plots = Array.from({ length: count }, (_, index) => fibonacciDirection(index, count));
    this.beds = Object.entries(SPECIES).map(([name, species]) => {
      const plots = Math.ceil((1.1 * Math.PI * (species.reach * REACH[2] + PLOT.reach) ** 2) / PLOT.area);
      const mesh = new InstancedMesh(species.form(), plantMaterial(species, ground, this.focus), plots * species.tries);
      mesh.setColorAt(0, colour);
      Object.assign(mesh, { name: `cell-planet-${name}`, count: 0, receiveShadow: true, frustumCulled: false });
      mesh.userData.visualOnly = true;
      this.root.add(mesh);
      return { species, mesh };
    });
    scene.add(this.root);
  }

  /** Once a picture. */
  update(focus: Vector3, quality: QualityLevel): void {
    const { grownAt } = this;
    const reach = REACH[quality];
    this.focus.value.set(focus.x, focus.y, focus.z, reach);
    if (grownAt.w === reach && focus.distanceTo(place.copy(grownAt)) < STRIDE) {
      if (this.coming.length > 0) this.grow(this.coming.pop()!);
    } else if (this.growRound(focus.clone().normalize(), reach)) grownAt.copy(this.focus.value);
  }

  /** False while some plots are still owed. */
  private growRound(up: Vector3, reach: number): boolean {
    const { plots, beds, grown, coming, radius } = this;
    const least = Math.cos((reach + PLOT.reach) / radius);
    const soon = Math.cos((reach + PLOT.reach + 2 * STRIDE) / radius);
    emptyList(coming);
    let budget = NEW_PLOTS_IN_PICTURE;
    for (const { mesh } of beds) mesh.count = 0;
    for (let plot = 0; plot < plots.length; plot++) {
      const nearness = plots[plot]!.dot(up);
      if (nearness < soon) continue;
      if (nearness < least && !grown.has(plot)) coming.push(plot);
      if (nearness < least || (!grown.has(plot) && budget-- <= 0)) continue;
      this.show(grown.get(plot) ?? this.grow(plot), (radius * Math.acos(Math.min(1, nearness)) - PLOT.reach) / reach);
    }
    for (const { mesh } of beds) {
      mesh.visible = mesh.count > 0;
      if (mesh.visible) for (const buffer of [mesh.instanceMatrix, mesh.instanceColor!]) sendFirst(buffer, mesh.count);
    }
    if (grown.size > MOST_PLOTS) for (const plot of grown.keys()) if (plots[plot]!.dot(up) < soon) grown.delete(plot);
    return budget >= 0;
  }

  /** `away` is a share of the reach. */
  private show(stands: readonly Stand[], away: number): void {
    for (let bed = 0; bed < stands.length; bed++) {
      const { species, mesh } = this.beds[bed]!;
      const { matrices, colours } = stands[bed]!;
      const count = mesh.count + colours.length / 3;
      if (away > species.reach || count > mesh.instanceMatrix.count) continue;
      mesh.instanceMatrix.array.set(matrices, 16 * mesh.count);
      mesh.instanceColor!.array.set(colours, 3 * mesh.count);
      mesh.count = count;
    }
  }

  private grow(plot: number): Stand[] {
    const random = lcgRandom(Math.imul(SEED + plot, 2_654_435_761) >>> 0);
    const stands = this.beds.map(({ species }) => this.sow(species, this.plots[plot]!, random));
    this.grown.set(plot, stands);
    return stands;
  }

  private sow(species: Species, middle: Vector3, random: RandomStream): Stand {
    const { radius, topography, site } = this;
    const matrices = new Float32Array(16 * species.tries);
    const colours = new Float32Array(3 * species.tries);
    let count = 0;
    for (let spot = 0; spot < species.tries; spot++) {
      const angle = 2 * Math.PI * random();
      fromLevel(middle, Math.cos(angle), 0, Math.sin(angle), offset);
      const { x, y, z } = direction
        .copy(middle)
        .addScaledVector(offset, (PLOT.reach * Math.sqrt(random())) / radius)
        .normalize();
      const height = topography.height(direction);
      const chance = species.chance(readSoil(direction, topography.color(direction, height, colour), soil));
      place.copy(direction).multiplyScalar(radius + height - 0.05);
      if (random() >= chance || site.isKeptClear(place)) continue;
      const isUnderWater = height < WATER_LEVEL && soil.turf < 1 && site.isLiquid(place);
      if (isUnderWater !== Boolean(species.floats)) continue;
      if (isUnderWater) place.setLength(radius + WATER_LEVEL);
      size.setScalar(lerp(species.height[0], species.height[1], random() * Math.min(1, 0.4 + chance)));
      pose.compose(place, attitudeOf(direction, offset, turn), size).toArray(matrices, 16 * count);
      const palette = species.colours;
      if (palette) colour.copy(palette[Math.floor(40 + 9 * x + 7 * y + 11 * z + 0.5 * random()) % palette.length]!);
      colour.multiplyScalar(0.88 + 0.3 * random()).toArray(colours, 3 * count++);
    }
    return { matrices: matrices.subarray(0, 16 * count), colours: colours.subarray(0, 3 * count) };
  }
}
