/*
 * Keeps a private copy of a height grid with its baseline, face colours and ground data, and
 * answers questions about any spot on it. The constructor checks the sizes, copies, checks the
 * numbers, then derives extremes and hashes and freezes itself. The sample methods take metres
 * from the middle of the map; `east` and `south` turn these into grid units, which gridHeight and
 * gridFace use to find a height or a face. The copy methods hand out fresh arrays, so callers
 * never hold the stored ones.
 */
import { fnvHash } from '../../../math/hashes';
import type { Triple } from '../../../math/vectors';
import type { CapturedGround, SnapshotTerrain } from '../../contracts/original-world';
import { gridFace, gridHeight } from '../ground/height-grid';

export interface TerrainSource {
  /**
   * Cells along x; `depthSegments` counts those along z. Heights belong to the corners of cells,
   * the other arrays to faces, of which each cell has two.
   */
  segments: number;
  depthSegments: number;
  /** m */
  cell?: number;
  heights: ArrayLike<number>;
  /** The heights themselves where nothing else is given. */
  baselineHeights?: ArrayLike<number>;
  /** Linear red, green and blue of each face. */
  faceColors?: ArrayLike<number>;
  /**
   * One byte for each face: the low three bits pick a name from `groundKindNames`, and the bit
   * worth 8 marks disturbed ground.
   */
  groundKinds?: ArrayLike<number>;
  /** Grip and drag of each face. */
  groundProperties?: ArrayLike<number>;
  groundKindNames?: readonly string[];
}

const KIND_MASK = 7;
const DISTURBED_FLAG = 8;
/** Half the width over which a slope is taken, m. */
const SLOPE_REACH = 0.1;

/** A copy of the flat map's ground that nobody can change any more. */
export class CapturedTerrain implements SnapshotTerrain {
  readonly segments: number;
  readonly depthSegments: number;
  readonly cell: number;
  readonly width: number;
  readonly depth: number;
  readonly pointCount: number;
  readonly faceCount: number;
  readonly minHeight: number;
  readonly maxHeight: number;
  readonly hash: string;
  readonly baselineHash: string;
  readonly colorHash: string;
  readonly groundHash: string;
  /**
   * Freezing an object does not protect the contents of a typed array, so these fields are private
   * and leave the class only as copies.
   */
  readonly #heights: Float32Array;
  readonly #baseline: Float32Array;
  readonly #colours: Float32Array;
  readonly #kinds: Uint8Array;
  readonly #properties: Float32Array;
  readonly #kindNames: readonly string[];

  constructor(source: TerrainSource) {
    const { segments, depthSegments, cell = 5, heights, baselineHeights = heights, groundKindNames = [] } = source;
    // Written as a negated test so that undefined and NaN fail too, which `<= 0` would let
    // through.
    if (!(segments > 0 && depthSegments > 0 && cell > 0)) {
      throw new Error('Completed original-world dimensions are required');
    }
    this.segments = segments;
    this.depthSegments = depthSegments;
    this.cell = cell;
    this.width = segments * cell;
    this.depth = depthSegments * cell;
    // A grid has one more row of points than of cells each way: 2 by 3 cells give 3 * 4 = 12
    // points and 2 * 2 * 3 = 12 faces.
    this.pointCount = (segments + 1) * (depthSegments + 1);
    this.faceCount = 2 * segments * depthSegments;
    // The heights are tested first. Where they are missing, the baseline that defaults to them is
    // missing as well, and its length is then never read.
    if (heights?.length !== this.pointCount || baselineHeights.length !== this.pointCount) {
      throw new Error('Actual final HM/HM0 length does not match original grid');
    }
    // Ground data may be left out and is then all zeros. Colours have no such default: faceColours
    // throws without them.
    const { groundKinds = new Uint8Array(this.faceCount), groundProperties = new Float32Array(2 * this.faceCount) } =
      source;
    if (groundKinds.length !== this.faceCount || groundProperties.length !== 2 * this.faceCount) {
      throw new Error('Actual ground metadata does not match original faces');
    }
    this.#heights = Float32Array.from(heights);
    this.#baseline = Float32Array.from(baselineHeights);
    this.#colours = faceColours(source, this.faceCount);
    this.#kinds = Uint8Array.from(groundKinds);
    this.#properties = Float32Array.from(groundProperties);
    this.#kindNames = [...groundKindNames];
    // Tested on the copies, not on the source: a finite number too large for 32 bits, such as
    // 1e39, becomes Infinity only when it is copied.
    if (
      ![this.#heights, this.#baseline, this.#colours, this.#properties].every((list) => list.every(Number.isFinite))
    ) {
      throw new Error('Non-finite original terrain data');
    }
    // Folded with reduce, since spreading a large grid into the arguments of Math.min could
    // overflow the stack.
    this.minHeight = this.#heights.reduce((lowest, height) => Math.min(lowest, height));
    this.maxHeight = this.#heights.reduce((highest, height) => Math.max(highest, height));
    this.hash = fnvHash(this.#heights);
    this.baselineHash = fnvHash(this.#baseline);
    this.colorHash = fnvHash(this.#colours);
    this.groundHash = fnvHash(this.#properties);
    Object.freeze(this);
  }

  sampleHeight(x: number, z: number): number {
    return gridHeight(this.#heights, this.segments, this.depthSegments, this.east(x), this.south(z));
  }

  sampleBaseline(x: number, z: number): number {
    return gridHeight(this.#baseline, this.segments, this.depthSegments, this.east(x), this.south(z));
  }

  /**
   * Takes the height 0.1 m to either side on both axes. Ground that rises 1 m per metre along x
   * gives fallX = -0.2 against 0.2 upwards, so the normal is about [-0.71, 0.71, 0]. The upward
   * part is never zero, so neither is the length.
   */
  normalAt(x: number, z: number): Triple {
    const fallX = this.sampleHeight(x - SLOPE_REACH, z) - this.sampleHeight(x + SLOPE_REACH, z);
    const fallZ = this.sampleHeight(x, z - SLOPE_REACH) - this.sampleHeight(x, z + SLOPE_REACH);
    const length = Math.hypot(fallX, 2 * SLOPE_REACH, fallZ);
    return [fallX / length, (2 * SLOPE_REACH) / length, fallZ / length];
  }

  /**
   * Colours lie as three numbers for each face: face 4 starts at index 12.
   */
  sampleColor(x: number, z: number): Triple {
    const first = 3 * this.faceAt(x, z);
    return [this.#colours[first]!, this.#colours[first + 1]!, this.#colours[first + 2]!];
  }

  /**
   * A byte of 10 means kind 2 (10 & 7) on disturbed ground (10 & 8). A kind without a name is
   * returned as its number.
   */
  sampleGround(x: number, z: number): CapturedGround {
    const face = this.faceAt(x, z);
    const byte = this.#kinds[face]!;
    return {
      face,
      kind: this.#kindNames[byte & KIND_MASK] ?? byte & KIND_MASK,
      disturbed: (byte & DISTURBED_FLAG) !== 0,
      grip: this.#properties[2 * face]!,
      drag: this.#properties[2 * face + 1]!,
    };
  }

  copyHeights(): Float32Array {
    return this.#heights.slice();
  }

  copyBaseline(): Float32Array {
    return this.#baseline.slice();
  }

  copyFaceColors(): Float32Array {
    return this.#colours.slice();
  }

  copyGroundKinds(): Uint8Array {
    return this.#kinds.slice();
  }

  copyGroundProperties(): Float32Array {
    return this.#properties.slice();
  }

  /**
   * Moves the origin from the middle of the map to its edge and counts in cells: with a width of
   * 10 and cells of 5, x = -5 gives 0 and x = 2.5 gives 1.5.
   */
  private east(x: number): number {
    return (x + this.width / 2) / this.cell;
  }

  private south(z: number): number {
    return (z + this.depth / 2) / this.cell;
  }

  private faceAt(x: number, z: number): number {
    return gridFace(this.segments, this.depthSegments, this.east(x), this.south(z));
  }
}

/**
 * The only check of the colours' length; the constructor relies on it and tests only that the
 * values are finite.
 */
function faceColours({ faceColors }: TerrainSource, faceCount: number): Float32Array {
  if (!faceColors) throw new Error('Actual source terrain colors are required');
  if (faceColors.length !== 3 * faceCount) throw new Error('Original face color count mismatch');
  return Float32Array.from(faceColors);
}
