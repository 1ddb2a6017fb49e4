/*
 * Builds the falling boxes and the driving tank in Rapier, from the same field, boxes and start
 * that debris.scene.ts uses. The heights are reordered for the engine, then come the boxes, then a
 * tank on four sprung wheels. Each step updates the vehicle and then the world, and the outcome is
 * the place of every body.
 */
import RAPIER from '@dimforge/rapier3d-simd-compat';
import type { Scene, Stage } from '../scene';
import { boxScenes, DENSITY, FIELD, fallingBoxes, fieldHeights, TANK_START, TANK_STEER } from './falling-boxes';

const STEP = 1 / 60;

/** The same scene in an engine of machine code, in its fastest build and with its default settings, to know what is possible. */
async function buildStage(maySleep: boolean): Promise<Stage> {
  // Loads the engine's WebAssembly, which has to be ready before the first world is made.
  await RAPIER.init();
  const world = new RAPIER.World({ x: 0, y: -9.81, z: 0 });
  world.timestep = STEP;

  const { segments, depthSegments, cell } = FIELD;
  const size = { x: segments * cell, y: 1, z: depthSegments * cell };
  // Rows of constant z are what this engine calls columns when its matrix runs along z first.
  const heights = fieldHeights();
  const columnMajor = new Float32Array(heights.length);
  // There is one more height than cells each way, hence `<=`. In a field of 3 by 2 cells, row 1,
  // column 2 moves from index 1 * 4 + 2 = 6 to 2 * 3 + 1 = 7.
  for (let row = 0; row <= depthSegments; row++) {
    for (let column = 0; column <= segments; column++) {
      columnMajor[column * (depthSegments + 1) + row] = heights[row * (segments + 1) + column]!;
    }
  }
  world.createCollider(RAPIER.ColliderDesc.heightfield(depthSegments, segments, columnMajor, size).setFriction(0.6));

  const boxes = fallingBoxes().map(({ position: { x, y, z }, size: box }) => {
    const description = RAPIER.RigidBodyDesc.dynamic().setTranslation(x, y, z).setCanSleep(maySleep);
    const body = world.createRigidBody(description.setLinearDamping(0.07).setAngularDamping(0.2));
    // A cuboid is given by its half extents, so the full sizes are halved.
    const shape = RAPIER.ColliderDesc.cuboid(box.x / 2, box.y / 2, box.z / 2);
    world.createCollider(shape.setDensity(DENSITY).setFriction(0.6).setRestitution(0.13), body);
    return body;
  });

  const { x, y, z } = TANK_START;
  // The tank may not sleep even where the boxes may, so it drives on to the end and `awake` never
  // falls below 1.
  const tank = world.createRigidBody(
    RAPIER.RigidBodyDesc.dynamic()
      .setTranslation(x, y + 1.8, z)
      .setCanSleep(false),
  );
  world.createCollider(RAPIER.ColliderDesc.cuboid(1.95, 0.65, 3.05).setMass(5500), tank);
  const vehicle = world.createVehicleController(tank);
  vehicle.indexUpAxis = 1;
  // A setter in spite of its name, so it is assigned, not called. The axes are 1 for y, up, and 2
  // for z, forward.
  vehicle.setIndexForwardAxis = 2;
  for (const wheelZ of [-2.65, 2.65]) {
    for (const wheelX of [-1.85, 1.85]) {
      // Read before the wheel is added, the count is the index that the new wheel gets.
      const wheel = vehicle.numWheels();
      vehicle.addWheel({ x: wheelX, y: -0.55, z: wheelZ }, { x: 0, y: -1, z: 0 }, { x: -1, y: 0, z: 0 }, 0.58, 0.72);
      vehicle.setWheelSuspensionStiffness(wheel, 48);
      // Only the two wheels at positive z, the front, steer; all four drive.
      vehicle.setWheelSteering(wheel, wheelZ > 0 ? TANK_STEER : 0);
      vehicle.setWheelMaxSuspensionForce(wheel, 95000);
      vehicle.setWheelEngineForce(wheel, 3000);
    }
  }

  return {
    step() {
      // Must come before the world's step: it turns suspension and engine forces into the
      // chassis's velocity, which that step then applies.
      vehicle.updateVehicle(STEP);
      world.step();
    },
    awake: () => [tank, ...boxes].filter((body) => !body.isSleeping()).length,
    *result() {
      for (const body of [tank, ...boxes]) {
        const place = body.translation();
        yield place.x;
        yield place.y;
        yield place.z;
      }
    },
  };
}

export const scenes: Scene[] = boxScenes(', compiled engine', buildStage);
