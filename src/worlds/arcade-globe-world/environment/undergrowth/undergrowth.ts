import {
  type BufferGeometry,
  Color,
  DoubleSide,
  DynamicDrawUsage,
  Group,
  InstancedMesh,
  Matrix4,
  MeshLambertMaterial,
  Quaternion,
  Vector3,
  Vector4,
} from 'three';
import type { QualityLevel } from '../../../../catalogues/ids';
import type { GridRange } from '../../../../engine/contracts/flat-terrain';
import { groundNoise, latticeHash, type OriginalWorldChart } from '../../../../engine/library';
import { UP } from '../../../../math/axes';
import { lcgRandom, type RandomStream } from '../../../../math/random-streams';
import { lerp } from '../../../../math/scalars';
import { patchShader } from '../../../../models/kit/patch-shader';
import { sendFirst, sendRange } from '../../../../models/kit/send-first';
import type { Fields } from '../fields';
import type { GlobeLand } from '../globe-land';
import type { LandSoil } from '../land-soil';
import { FORM_IDS, FORMS, type FormId } from './forms';
import { type Habitat, type Species, speciesAt } from './habitats';

export interface UndergrowthParts {
  seed: number;
  chart: OriginalWorldChart;
  grid: GlobeLand;
  soil: LandSoil;
  fields: Fields;
  /** Seconds of any steady clock. */
  time: { value: number };
  /** Where something stands or lies. */
  isCovered(x: number, z: number): boolean;
}

interface Piece {
  readonly form: FormId;
  readonly x: number;
  readonly z: number;
  readonly matrix: Matrix4;
  readonly colour: Color;
  isCrushed: boolean;
  /** Its instance in the mesh of its form, while it has one. */
  slot: number | undefined;
}

interface Plot {
  readonly column: number;
  readonly row: number;
  readonly pieces: Piece[];
}

/** Side of the squares in which it grows, m; and the candidates along a side. */
const PLOT = 12;
const CANDIDATES = 5;
/** From its middle, by quality level; m. */
const REACH = [54, 84, 108] as const;
/** What comes near in a second's drive is grown over several frames. */
const PLOTS_IN_A_FRAME = 4;
/** Pieces of one form that are drawn at most. */
const CAPACITY = 2400;
/** Nothing grows deeper in the water than this, m; or where less of the ground's normal points up. */
const WADING = -0.25;
const STEEPEST = 0.72;
/** A track crushes what stands this near, m, to this share of its height. */
const CRUSH = { within: 1.7, to: new Vector3(1.1, 0.18, 1.1) };

const GROW = /* glsl */ `
vec3 pieceFoot = instanceMatrix[ 3 ].xyz;
transformed.xz += piece.y * vec2( 1.0, 0.6 ) * sin( 1.9 * undergrowthTime + dot( pieceFoot, vec3( 0.21, 0.1, 0.16 ) ) );
// It shrinks towards the edge, so that nothing ever pops up.
transformed *= 1.0 - smoothstep( 0.78, 1.0, distance( pieceFoot, undergrowthReach.xyz ) / undergrowthReach.w );
`;

const foot = new Vector3();
const east = new Vector3();
const south = new Vector3();
const size = new Vector3();
const tilt = new Quaternion();
const spin = new Quaternion();

/**
 * Bushes, stones, reeds, flowers and crops round the tank, a draw for each form. With a horizon so near, this is most
 * of what a player sees. Nothing of it can be hit or driven against. All places are the map's.
 */
export class Undergrowth {
  readonly root = new Group();
  private readonly meshes = new Map<FormId, InstancedMesh<BufferGeometry, MeshLambertMaterial>>();
  private readonly plots = new Map<number, Plot>();
  /** Its middle in the world, and how far it reaches. */
  private readonly reach = { value: new Vector4(0, 0, 0, 1) };
  private column = Number.NaN;
  private row = Number.NaN;
  private isStale = true;

  constructor(private readonly parts: UndergrowthParts) {
    const material = this.createMaterial();
    for (const id of FORM_IDS) {
      const mesh = new InstancedMesh(FORMS[id](), material, CAPACITY);
      mesh.setColorAt(0, material.color);
      mesh.instanceMatrix.setUsage(DynamicDrawUsage);
      mesh.count = 0;
      mesh.castShadow = id !== 'flowers' && id !== 'stalks';
      mesh.receiveShadow = true;
      mesh.frustumCulled = false;
      Object.assign(mesh.userData, { visualOnly: true, projectilePassThrough: true });
      this.meshes.set(id, mesh);
      this.root.add(mesh);
    }
    this.root.name = 'undergrowth';
  }

  /** Grows what has come near a place. */
  update(x: number, z: number, quality: QualityLevel): void {
    const { chart, grid } = this.parts;
    const reach = REACH[quality];
    const [column, row] = [Math.round(x / PLOT), Math.round(z / PLOT)];
    const moved = Math.max(Math.abs(column - this.column), Math.abs(row - this.row));
    // A jump, a new reach and a shell's speed leave no time to grow the edge bit by bit.
    const isHurried = !(moved <= 1) || reach !== this.reach.value.w || (this.isStale && moved > 0);
    if (isHurried || moved > 0) this.isStale = true;
    chart.point(x, z, grid.terrainHeight(x, z), foot);
    this.reach.value.set(foot.x, foot.y, foot.z, reach);
    if (!this.isStale) return;
    this.column = column;
    this.row = row;
    this.isStale = !this.keepWithin(reach / PLOT + 0.5, isHurried ? Number.POSITIVE_INFINITY : PLOTS_IN_A_FRAME);
    if (!this.isStale) this.fillMeshes();
  }

  /** A track has passed there. What it crushed gets up again once nobody sees it. */
  press(x: number, z: number): void {
    const { within, to } = CRUSH;
    for (let row = Math.floor((z - within) / PLOT); row * PLOT < z + within; row++) {
      for (let column = Math.floor((x - within) / PLOT); column * PLOT < x + within; column++) {
        for (const piece of this.plots.get(keyOf(column, row))?.pieces ?? []) {
          if (piece.isCrushed || (piece.x - x) ** 2 + (piece.z - z) ** 2 > within * within) continue;
          piece.matrix.scale(to);
          piece.isCrushed = true;
          if (piece.slot === undefined) continue;
          const mesh = this.meshes.get(piece.form)!;
          mesh.setMatrixAt(piece.slot, piece.matrix);
          sendRange(mesh.instanceMatrix, piece.slot, 1);
        }
      }
    }
  }

  /** The grid points of this rectangle, both ends included, have moved. */
  changed([i0, i1, j0, j1]: GridRange): void {
    const { cell, half, halfZ } = this.parts.grid;
    for (const [key, { column, row }] of this.plots) {
      const [i, j] = [(column * PLOT + half) / cell, (row * PLOT + halfZ) / cell];
      if (i > i1 || i + PLOT / cell < i0 || j > j1 || j + PLOT / cell < j0) continue;
      this.plots.delete(key);
      this.isStale = true;
    }
  }

  dispose(): void {
    for (const mesh of this.meshes.values()) for (const owned of [mesh, mesh.geometry, mesh.material]) owned.dispose();
  }

  /** `reach` in plots. Grows no more than `most` of them, and tells whether that was all. */
  private keepWithin(reach: number, most: number): boolean {
    const { plots } = this;
    let grown = 0;
    const isNear = (column: number, row: number): boolean =>
      (column + 0.5 - this.column) ** 2 + (row + 0.5 - this.row) ** 2 < reach * reach;
    for (const [key, { column, row }] of plots) if (!isNear(column, row)) plots.delete(key);
    for (let row = Math.floor(this.row - reach); row < this.row + reach; row++) {
      for (let column = Math.floor(this.column - reach); column < this.column + reach; column++) {
        if (!isNear(column, row) || plots.has(keyOf(column, row))) continue;
        if (grown++ === most) return false;
        plots.set(keyOf(column, row), this.grow(column, row));
      }
    }
    return true;
  }

  private fillMeshes(): void {
    for (const mesh of this.meshes.values()) mesh.count = 0;
    for (const { pieces } of this.plots.values()) {
      for (const piece of pieces) {
        const mesh = this.meshes.get(piece.form)!;
        piece.slot = mesh.count < CAPACITY ? mesh.count++ : undefined;
        if (piece.slot === undefined) continue;
        mesh.setMatrixAt(piece.slot, piece.matrix);
        mesh.setColorAt(piece.slot, piece.colour);
      }
    }
    for (const mesh of this.meshes.values()) {
      mesh.visible = mesh.count > 0;
      if (mesh.visible) for (const buffer of [mesh.instanceMatrix, mesh.instanceColor!]) sendFirst(buffer, mesh.count);
    }
  }

  private grow(column: number, row: number): Plot {
    const pieces: Piece[] = [];
    for (let candidate = 0; candidate < CANDIDATES ** 2; candidate++) {
      const i = column * CANDIDATES + (candidate % CANDIDATES);
      const j = row * CANDIDATES + Math.floor(candidate / CANDIDATES);
      // A stream for each, so that a crater changes nothing beside it.
      const random = lcgRandom(2 ** 32 * latticeHash(this.parts.seed + 1, i, j));
      const x = ((i + random()) * PLOT) / CANDIDATES;
      const z = ((j + random()) * PLOT) / CANDIDATES;
      const habitat = this.habitatAt(x, z);
      const species = habitat && speciesAt(habitat, random);
      if (species) pieces.push(this.plant(species, x, z, habitat, random));
    }
    return { column, row, pieces };
  }

  private habitatAt(x: number, z: number): Habitat | undefined {
    const { seed, grid, soil, fields, isCovered } = this.parts;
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

  private plant(species: Species, x: number, z: number, { height, variety }: Habitat, random: RandomStream): Piece {
    const { chart, grid } = this.parts;
    const { form, colours, tall } = species;
    chart.point(x, z, height, foot);
    // What is wide lies on the slope; what grows from one root leans only half as far.
    const lean = form === 'cactus' || form === 'blades' ? 0.5 : 1;
    chart.point(x + 1, z, lerp(height, grid.terrainHeight(x + 1, z), lean), east).sub(foot);
    chart.point(x, z + 1, lerp(height, grid.terrainHeight(x, z + 1), lean), south).sub(foot);
    tilt.setFromUnitVectors(UP, south.cross(east).normalize());
    tilt.multiply(spin.setFromAxisAngle(UP, 2 * Math.PI * random()));
    const radius = lerp(...species.size, random() ** 2);
    size.set(radius, radius * tall * (0.85 + 0.3 * random()), radius);
    const pick = form === 'flowers' ? 2 * variety : random();
    const colour = new Color(colours[Math.floor(pick * colours.length) % colours.length]);
    colour.multiplyScalar(0.85 + 0.3 * random());
    return { form, x, z, matrix: new Matrix4().compose(foot, tilt, size), colour, isCrushed: false, slot: undefined };
  }

  private createMaterial(): MeshLambertMaterial {
    const material = new MeshLambertMaterial({ vertexColors: true, side: DoubleSide });
    material.onBeforeCompile = (shader) => {
      shader.uniforms.undergrowthReach = this.reach;
      shader.uniforms.undergrowthTime = this.parts.time;
      shader.vertexShader = patchShader(
        shader.vertexShader,
        {
          after: '#include <common>',
          put: 'attribute vec2 piece;\nuniform vec4 undergrowthReach;\nuniform float undergrowthTime;',
        },
        { after: '#include <color_vertex>', put: 'vColor.rgb = mix( vColor.rgb, color.rgb, piece.x );' },
        { after: '#include <begin_vertex>', put: GROW },
      );
      // A leaf is lit from both sides alike.
      shader.fragmentShader = patchShader(shader.fragmentShader, {
        after: '#include <normal_fragment_begin>',
        put: 'normal = normalize( vNormal );',
      });
    };
    material.customProgramCacheKey = () => 'undergrowth';
    return material;
  }
}

function keyOf(column: number, row: number): number {
  return row * 1024 + column;
}
