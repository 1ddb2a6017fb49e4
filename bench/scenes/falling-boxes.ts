import { lcgRandom } from '../../src/math/random-streams';
import type { Point3 } from '../../src/math/vectors';
import type { Scene, Stage } from '../scene';

/** The ground of both engines: 261 × 201 points of rolling land. */
export const FIELD = { segments: 200, depthSegments: 260, cell: 5, half: 500, halfZ: 650 };

function groundHeight(x: number, z: number): number {
  return 6 * Math.sin(x / 60) * Math.cos(z / 45) + 0.8 * Math.sin(x / 9 + z / 7);
}

/** Rows of constant z. */
export function fieldHeights(): Float32Array {
  const { segments, depthSegments, cell, half, halfZ } = FIELD;
  const side = segments + 1;
  return Float32Array.from({ length: side * (depthSegments + 1) }, (_, index) =>
    groundHeight((index % side) * cell - half, Math.floor(index / side) * cell - halfZ),
  );
}

interface FallingBox {
  position: Point3;
  size: Point3;
}

/** A collapsing building's worth of pieces, in the air over a square of 36 m. */
export function fallingBoxes(count = 300): FallingBox[] {
  const random = lcgRandom(42);
  const between = (low: number, high: number): number => low + random() * (high - low);
  return Array.from({ length: count }, () => {
    const position = { x: between(-18, 18), y: between(6, 26), z: between(-18, 18) };
    return { position, size: { x: between(0.5, 1.6), y: between(0.4, 1.2), z: between(0.5, 1.6) } };
  });
}

/** kg/m³ */
export const DENSITY = 180;
/** The tank circles far from the boxes: among them it would keep some awake, in each engine a different number. */
export const TANK_START: Point3 = { x: 200, y: groundHeight(200, 0), z: 0 };
export const TANK_STEER = 0.25;

const PHASES = [
  { name: 'falling', steps: 300 },
  { name: 'at rest', steps: 300, skip: 900 },
];
const SLEEPLESS_PHASES = [{ name: 'lying', steps: 600, skip: 300 }];

/** One engine's two scenes: with its own rule for sleep, and with every box awake, which shows the solver's full cost. */
export function boxScenes(engine: string, build: (maySleep: boolean) => Stage | Promise<Stage>): Scene[] {
  return [
    { name: `300 boxes${engine}`, phases: PHASES, build: () => build(true) },
    { name: `300 boxes, sleep off${engine}`, phases: SLEEPLESS_PHASES, build: () => build(false) },
  ];
}
