import { lerp } from '../../../math/scalars';
import type { Triple } from '../../../math/vectors';
import type { HeightGrid } from '../../contracts/flat-terrain';
import { BARE_GROUND, GROUND_KINDS, GROUND_MATERIALS, type GroundMaterial } from './ground-materials';
import { emptyGroundSample, type GroundSampler } from './ground-sampler';
import { emptyGroundFace, type GroundFace } from './surface-conditions';

/** Set in a face's byte when its ground is bare, whatever its kind. */
export const BARE_FLAG = 8;
export const KIND_MASK = 7;
/** Ground that moved farther than this loses its road, m. */
const ROAD_BREAKS_AT = 0.12;
const LAVA_GRAIN = 0.21;
/** Of a cell's two triangles, in cells east and south of its first point. */
const CORNERS = [
  { east: [0, 0, 1], south: [0, 1, 1] },
  { east: [0, 1, 1], south: [0, 1, 0] },
];

/** A volcano's share of a place, 0 to 1. */
type LavaMask = (x: number, z: number) => number;

/** What is kept of every face. */
interface FacePaint {
  /** Linear red, green and blue of each face. */
  readonly colours: Float32Array;
  /** Three numbers for each face. */
  readonly normals: Float32Array;
  readonly grains: Float32Array;
  /** The index of each face's ground kind, plus a flag for bare ground. */
  readonly kinds: Uint8Array;
  /** Grip and drag of each face. */
  readonly properties: Float32Array;
}

/**
 * Every triangle of the terrain: its slope, its colour, and how it drives. A cell's first triangle has the corners
 * (i, j), (i, j + 1), (i + 1, j + 1), its second (i, j), (i + 1, j + 1), (i + 1, j).
 */
export class GroundFaces implements FacePaint {
  private readonly paint: FacePaint;
  /**
   * 1 for each cell whose ground has moved since it was painted. A map under construction is levelled again and again,
   * so until somebody looks at the whole of it, a cell is painted only when it is asked for.
   */
  private unpainted?: Uint8Array;
  readonly roads = new Set<number>();
  /** Present once a volcano has buried a part of the map. */
  lavaMask?: LavaMask;
  private readonly colour: Triple = [0, 0, 0];
  private readonly sample = emptyGroundSample();
  private readonly sampleOptions = { road: false, disturbed: 0 };

  constructor(
    private readonly grid: HeightGrid,
    private readonly sampler: GroundSampler,
  ) {
    const cells = grid.segments * grid.depthSegments;
    const faces = 2 * cells;
    this.paint = {
      colours: new Float32Array(3 * faces),
      normals: new Float32Array(3 * faces),
      grains: new Float32Array(faces),
      kinds: new Uint8Array(faces),
      properties: new Float32Array(2 * faces),
    };
    this.unpainted = new Uint8Array(cells).fill(1);
  }

  get colours(): Float32Array {
    return this.painted().colours;
  }

  get normals(): Float32Array {
    return this.painted().normals;
  }

  get grains(): Float32Array {
    return this.painted().grains;
  }

  get kinds(): Uint8Array {
    return this.painted().kinds;
  }

  get properties(): Float32Array {
    return this.painted().properties;
  }

  /** Takes the cells of a rectangle, both ends included, from the height grid again. */
  rewriteCells(fromColumn: number, toColumn: number, fromRow: number, toRow: number, breaksRoads = false): void {
    const { unpainted, grid } = this;
    for (let row = fromRow; row <= toRow; row++) {
      for (let column = fromColumn; column <= toColumn; column++) {
        // Whether a road breaks shows only now: the ground may be levelled again.
        if (unpainted && !breaksRoads) unpainted[row * grid.segments + column] = 1;
        else this.rewriteCell(row * grid.segments + column, breaksRoads);
      }
    }
  }

  /** The first, second or third corner of a face. */
  corner(face: number, which: number): Triple {
    const { segments, heights, cell, half, halfZ } = this.grid;
    const { east, south } = CORNERS[face % 2]!;
    const square = Math.floor(face / 2);
    const column = (square % segments) + east[which]!;
    const row = Math.floor(square / segments) + south[which]!;
    return [column * cell - half, heights[row * (segments + 1) + column]!, row * cell - halfZ];
  }

  /** How far a triangle's middle lies from where it was generated or graded, m. */
  faceDisturbance(column: number, row: number, triangle: number, height: number): number {
    const { segments, baselineHeights } = this.grid;
    const node = row * (segments + 1) + column;
    const third = triangle === 0 ? node + segments + 1 : node + 1;
    const sum = baselineHeights[node]! + baselineHeights[third]! + baselineHeights[node + segments + 2]!;
    return Math.abs(sum / 3 - height);
  }

  /** Stores how a face drives, writes its colour into `colour` and returns its grain. */
  sampleGroundFace(
    face: number,
    x: number,
    height: number,
    z: number,
    slope: number,
    colour: Triple,
    disturbed = 0,
  ): number {
    const { sample, sampleOptions } = this;
    sampleOptions.road = this.roads.has(face);
    sampleOptions.disturbed = disturbed;
    this.sampler.sample(x, z, height, slope, sampleOptions, sample);
    const lava = this.lavaMask?.(x, z) ?? 0;
    if (lava > 0) {
      const shade = 0.75 + 0.25 * Math.sin(0.31 * x + Math.sin(0.27 * z));
      colour[0] = lerp(sample.color[0], 0.026 * shade, lava);
      colour[1] = lerp(sample.color[1], 0.023 * shade, lava);
      colour[2] = lerp(sample.color[2], 0.028 * shade, lava);
      this.store(face, GROUND_KINDS.indexOf('rock'), GROUND_MATERIALS.rock);
      return LAVA_GRAIN;
    }
    colour[0] = sample.color[0];
    colour[1] = sample.color[1];
    colour[2] = sample.color[2];
    const bare = sample.name === BARE_GROUND ? BARE_FLAG : 0;
    this.store(face, GROUND_KINDS.indexOf(sample.kind) + bare, sample);
    return sample.grain;
  }

  /** Turns a face into road. */
  pave(face: number): void {
    this.roads.add(face);
    if (!this.unpainted?.[face >> 1]) this.paintFace(face, this.sampleGroundFace(face, 0, 0, 0, 0, this.colour));
  }

  read(face: number, out = emptyGroundFace()): GroundFace {
    const cell = face >> 1;
    if (this.unpainted?.[cell]) this.rewriteCell(cell);
    const { kinds, properties } = this.paint;
    const byte = kinds[face]!;
    const kind = GROUND_KINDS[byte & KIND_MASK] ?? 'grass';
    out.face = face;
    out.kind = kind;
    out.name = byte & BARE_FLAG ? BARE_GROUND : GROUND_MATERIALS[kind].name;
    out.grip = properties[face * 2]!;
    out.drag = properties[face * 2 + 1]!;
    return out;
  }

  private painted(): FacePaint {
    const { unpainted } = this;
    if (!unpainted) return this.paint;
    const { segments } = this.grid;
    // Faces of the same x one after another: the river is measured once for all of them.
    for (let column = 0; column < segments; column++) {
      for (let triangle = 0; triangle < 2; triangle++) {
        for (let cell = column; cell < unpainted.length; cell += segments) {
          if (unpainted[cell]) this.rewriteFace(2 * cell + triangle, false);
        }
      }
    }
    this.unpainted = undefined;
    return this.paint;
  }

  private rewriteCell(cell: number, breaksRoads = false): void {
    if (this.unpainted) this.unpainted[cell] = 0;
    this.rewriteFace(2 * cell, breaksRoads);
    this.rewriteFace(2 * cell + 1, breaksRoads);
  }

  private rewriteFace(face: number, breaksRoads: boolean): void {
    const { segments, heights, cell, half, halfZ } = this.grid;
    const triangle = face & 1;
    const square = face >> 1;
    const column = square % segments;
    const row = Math.floor(square / segments);
    const node = row * (segments + 1) + column;
    const a = heights[node]!;
    const d = heights[node + segments + 2]!;
    // The corner that the other triangle lacks.
    const own = heights[triangle === 0 ? node + segments + 1 : node + 1]!;
    const west = column * cell - half;
    const north = row * cell - halfZ;
    const third = cell / 3;
    const x = triangle === 0 ? west + third : west + cell - third;
    const z = triangle === 0 ? north + cell - third : north + third;
    // How far the face falls over one cell eastward and southward.
    const fallX = triangle === 0 ? own - d : a - own;
    const fallZ = triangle === 0 ? a - own : own - d;
    const height = (a + own + d) / 3;
    const length = Math.sqrt(fallX * fallX + cell * cell + fallZ * fallZ);
    const up = cell / length;
    writeTriple(this.paint.normals, face, fallX / length, up, fallZ / length);
    const disturbed = this.faceDisturbance(column, row, triangle, height);
    if (breaksRoads && disturbed > ROAD_BREAKS_AT) this.roads.delete(face);
    this.paintFace(face, this.sampleGroundFace(face, x, height, z, 1 - up, this.colour, disturbed));
  }

  /** Gives a face the colour at hand and a grain. */
  private paintFace(face: number, grain: number): void {
    const { colour, paint } = this;
    writeTriple(paint.colours, face, colour[0], colour[1], colour[2]);
    paint.grains[face] = grain;
  }

  private store(face: number, byte: number, { grip, drag }: Pick<GroundMaterial, 'grip' | 'drag'>): void {
    const { kinds, properties } = this.paint;
    kinds[face] = byte;
    properties[face * 2] = grip;
    properties[face * 2 + 1] = drag;
  }
}

function writeTriple(array: Float32Array, face: number, x: number, y: number, z: number): void {
  array[3 * face] = x;
  array[3 * face + 1] = y;
  array[3 * face + 2] = z;
}
