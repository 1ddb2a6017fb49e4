/*
 * Builds the boxes and the tank in the game's own physics on cannon-es. Field, boxes, density,
 * start and steering are shared with debris-rapier.scene.ts, so that the times of the two can be
 * set side by side.
 */
import { Body } from 'cannon-es';
import { tankSpec } from '../../src/catalogues/tank-spec';
import { TerrainPhysics } from '../../src/engine/combat/tank/terrain-physics';
import type { Scene, Stage } from '../scene';
import { boxScenes, DENSITY, FIELD, fallingBoxes, fieldHeights, TANK_START, TANK_STEER } from './falling-boxes';

const STEP = 1 / 60;
const LEVEL = { x: 0, y: 0, z: 0, w: 1 };

function buildStage(maySleep: boolean): Stage {
  const { segments, depthSegments, cell, half, halfZ } = FIELD;
  const physics = new TerrainPhysics(fieldHeights(), segments, half, cell, depthSegments, halfZ);
  const tank = physics.createTank(TANK_START, tankSpec());
  const boxes: Body[] = fallingBoxes().map(({ position, size }) => {
    const fragment = { position, quaternion: LEVEL, userData: { exactBox: true } };
    return physics.body(fragment, size, undefined, undefined, DENSITY);
  });
  // Set on the world, this decides for all its bodies: without it, none falls asleep.
  physics.world.allowSleep = maySleep;
  return {
    step() {
      physics.drive(0.6, TANK_STEER, false, {}, STEP);
      physics.step(STEP);
    },
    // A body that is merely sleepy still counts as awake.
    awake: () => [tank, ...boxes].filter(({ sleepState }) => sleepState !== Body.SLEEPING).length,
    result: () => [tank, ...boxes].flatMap(({ position: { x, y, z } }) => [x, y, z]),
  };
}

/**
 * The goal in times.ts looks up '300 boxes' and '300 boxes, compiled engine', so the names must
 * stay distinct.
 */
export const scenes: Scene[] = boxScenes('', buildStage);
