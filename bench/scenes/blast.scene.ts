/*
 * Times the query that tells how exposed each part of four houses is to one blast. The parts are
 * blocks on one body per house, on flat ground. The physics is never stepped, so nothing moves and
 * each timed step asks the same question of the same 640 targets.
 */
import { TerrainPhysics } from '../../src/engine/combat/tank/terrain-physics';
import type { BlastTarget } from '../../src/engine/contracts/game-entity';
import type { Scene, Stage } from '../scene';

/** Four houses of 160 parts round a crossroads. */
const PARTS = { across: 5, up: 4, deep: 8 };
const UPRIGHT = { x: 0, y: 0, z: 0, w: 1 };

function buildStage(): Stage {
  const segments = 40;
  const physics = new TerrainPhysics(new Float32Array((segments + 1) ** 2), segments, 100, 5);
  const targets: BlastTarget[] = [];
  for (const [east, south] of [
    [-1, -1],
    [1, -1],
    [-1, 1],
    [1, 1],
  ] as const) {
    const centre = { x: 9 * east, y: 0, z: 9 * south };
    const body = physics.compound(centre, UPRIGHT);
    // The index runs across first, then up, then deep. Part 47 is 2 across, 1 up and 2 deep, which
    // gives the offset x 0, y 1.2, z -2.
    for (let part = 0; part < PARTS.across * PARTS.up * PARTS.deep; part++) {
      const x = (part % PARTS.across) * 2 - 4;
      const y = Math.floor(part / PARTS.across) % PARTS.up;
      const z = Math.floor(part / (PARTS.across * PARTS.up)) * 1.5 - 5;
      const offset = { x, y: 0.8 * y + 0.4, z };
      const shape = physics.block(body, { x: 1.9, y: 0.75, z: 0.3 }, offset);
      // Adding the offset is enough only because the body is not turned; y needs no centre, as
      // that is 0.
      const position = { x: centre.x + x, y: offset.y, z: centre.z + z };
      targets.push({ key: shape, position, body, shape, extent: 0.7 });
    }
  }
  let exposed = 0;
  return {
    step() {
      const exposures = physics.blastExposures({ x: 0, y: 1.2, z: 0 }, targets);
      // Replaced in each step, not added up, so the outcome doesn't depend on the number of steps.
      exposed = [...exposures.values()].reduce((sum, exposure) => sum + exposure, 0);
    },
    result: () => [exposed],
  };
}

export const scenes: Scene[] = [
  { name: 'an explosion among four houses of 160 parts', phases: [{ name: 'exposure', steps: 60 }], build: buildStage },
];
