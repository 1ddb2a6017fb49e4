/*
 * Shapes the membrane and places the mission's landmarks on it. The height formula is evaluated
 * once for each grid point, and the height function handed out reads those samples instead of the
 * formula. The layout needs such a function to put the fold and the firing place on the ground, so
 * the ground is made first.
 */
import type { HeightAt } from '../../engine/contracts/ground-queries';
import { smoothRamp } from '../../math/scalars';
import type { PointXZ } from '../../math/vectors';
import { type HeightGrid, sampleHeightGrid } from '../underworld-terrain';

/**
 * The numbers depend on each other: 80 segments of 3 m make 240, and the halves are 120. Change
 * them together.
 */
export const GRID: Readonly<HeightGrid> = {
  width: 240,
  depth: 240,
  half: 120,
  halfZ: 120,
  segments: 80,
  depthSegments: 80,
  cell: 3,
};

/** It hides the foreign cell from the fold: full height for `halfWidth` to either side, then down over `shoulder`. */
const RIDGE = { z: -24, height: 34, halfWidth: 20, shoulder: 20, halfDepth: 13 } as const;
/** From here outwards the membrane curls up, m. */
const RIM = 105;

const { abs, sin, cos } = Math;

function membraneHeight(x: number, z: number): number {
  // The two waves bend the crest by at most 3.1 m to either side of the ridge's z.
  const crest = RIDGE.z + 2.2 * sin(0.065 * x) + 0.9 * sin(0.16 * x);
  const across = smoothRamp(1 - abs(z - crest) / RIDGE.halfDepth);
  // The ramp's input is 1 or more up to 20 m from the middle, 0.5 at 30 m and 0 at 40 m, which
  // leaves the flanks open.
  const along = smoothRamp((RIDGE.halfWidth + RIDGE.shoulder - abs(x)) / RIDGE.shoulder);
  // The last factor runs from 0.74 to 1, so the crest dips to about 25 m in places.
  const ridge = RIDGE.height * across * along * (0.87 + 0.13 * cos(0.09 * x));
  const swell = 0.8 * Math.exp(-(((z + 7 - 1.5 * sin(0.05 * x)) / 5) ** 2)) * smoothRamp((70 - abs(x)) / 20);
  const undulation = 1.1 * sin(0.028 * x) * cos(0.035 * z) + 0.35 * sin(0.075 * z);
  // The larger overshoot counts, not the sum: at x = 115 and z = 0 it is 10 m, which adds 2.5 m of
  // height.
  const rim = 0.025 * Math.max(0, abs(x) - RIM, abs(z) - RIM) ** 2;
  return ridge + swell + undulation + rim;
}

/** The same for every seed. */
export function membraneGround(): { heights: Float32Array; height: HeightAt } {
  const columns = GRID.segments + 1;
  // Points run along x first, 81 to a row. Point 82 is column 1 of row 1, so x and z are both 3 −
  // 120 = −117.
  const heights = Float32Array.from({ length: columns * (GRID.depthSegments + 1) }, (_, point) =>
    membraneHeight((point % columns) * GRID.cell - GRID.half, Math.floor(point / columns) * GRID.cell - GRID.halfZ),
  );
  return { heights, height: (x, z) => sampleHeightGrid(heights, x, z, GRID) };
}

/** Where things stand, m. Only the flora depends on the seed. */
export function cellLayout(seed: number, height: HeightAt) {
  const onGround = ({ x, z }: PointXZ) => ({ x, y: height(x, z), z });
  const fold = { id: 'fold', radius: 13, ...onGround({ x: 0, z: 82 }) };
  const firing = { id: 'cell-flank', label: 'ОБЪЕЗД СКЛАДКИ', radius: 8, ...onGround({ x: 100, z: -12 }) };
  // The shift turns the seed into an unsigned 32-bit integer: −1 becomes 4294967295.
  return {
    seed: seed >>> 0,
    profile: 'cell-stranger',
    fold,
    own: { x: -12, z: 49, radius: 8.5 },
    enemy: { x: 0, y: 22, z: -56 },
    pores: [
      { id: 'pore-1', x: -28, z: 35 },
      { id: 'pore-2', x: 27, z: 25 },
      { id: 'pore-3', x: 4, z: -6 },
    ],
    ridge: RIDGE,
    firing,
    route: [fold, firing].map(onGround),
  };
}

export type CellLayout = ReturnType<typeof cellLayout>;
export type Pore = CellLayout['pores'][number];
