import type { Body } from 'cannon-es';
import { TerrainPhysics } from '../../../src/engine/combat/tank/terrain-physics';
import type { ConvexData } from '../../../src/engine/contracts/physics-host';

export const STEP = 1 / 60;
const LEVEL = { x: 0, y: 0, z: 0, w: 1 };
/** A gable of unit size. */
export const GABLE: ConvexData = {
  vertices: [
    [-0.5, -0.5, -0.5],
    [0.5, -0.5, -0.5],
    [-0.5, -0.5, 0.5],
    [0.5, -0.5, 0.5],
    [-0.5, 0.5, 0],
    [0.5, 0.5, 0],
  ],
  faces: [
    [0, 1, 3, 2],
    [0, 4, 5, 1],
    [2, 3, 5, 4],
    [0, 2, 4],
    [1, 5, 3],
  ],
};

/** A square map of 5 m cells whose ground follows a formula. */
export function groundOf(height: (x: number, z: number) => number, segments = 40, cell = 5): TerrainPhysics {
  const half = (segments * cell) / 2;
  return new TerrainPhysics(heightsOf(height, segments, cell), segments, half, cell);
}

export function heightsOf(height: (x: number, z: number) => number, segments = 40, cell = 5): Float32Array {
  const half = (segments * cell) / 2;
  const side = segments + 1;
  return Float32Array.from({ length: side * side }, (_, index) =>
    height((index % side) * cell - half, Math.floor(index / side) * cell - half),
  );
}

export function flatGround(): TerrainPhysics {
  return groundOf(() => 0);
}

export function run(physics: TerrainPhysics, seconds: number): void {
  for (let step = 0; step < Math.round(seconds * 60); step++) physics.step(STEP);
}

/** A loose box; its marks say what kind of fragment it is. */
export function dropBox(
  physics: TerrainPhysics,
  [x, y, z]: readonly [number, number, number],
  size = 1,
  userData: object = { exactBox: true },
): Body {
  return physics.body({ position: { x, y, z }, quaternion: LEVEL, userData }, { x: size, y: size, z: size });
}

/** A standing wall across the x axis. */
export function wall(physics: TerrainPhysics, x: number, thickness = 0.3, z = 0): Body {
  const body = physics.compound({ x, y: 2, z }, LEVEL);
  physics.block(body, { x: thickness, y: 4, z: 8 }, { x: 0, y: 0, z: 0 });
  return body;
}
