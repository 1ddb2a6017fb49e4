/*
 * Four scenes run the planet's physics without the rest of the game: a drive under orbiting
 * rounds, a heap of boxes, the making of ground patches, and the whole set-up from nothing. The
 * first two time physics steps, the others time construction. Where bodies move or are created,
 * their positions go into the outcome, so a change in behaviour shows up beside the times.
 */
import { Box, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { MarkedBody } from '../../src/engine/library';
import { lcgRandom } from '../../src/math/random-streams';
import { copyPoint, toTriple } from '../../src/math/vectors';
import type { PlanetPhysics } from '../../src/worlds/planet-trajectory';
import type { Scene, Stage } from '../scene';

/** It builds the tanks' model files, so it is loaded only when one of these scenes is played. */
const planets = () => import('../../tests/worlds/planet-trajectory/planets');

const placesOf = ({ world, projectiles }: PlanetPhysics): number[] =>
  [...world.bodies.map(({ position }) => position), ...projectiles.map(({ p }) => p)].flatMap(toTriple);

async function roundThePlanet(): Promise<Stage> {
  const { cellGround, followRoute, planet, STEP } = await planets();
  const terrain = cellGround();
  const physics = planet(terrain);
  for (let round = 0; round < 8; round++) {
    const orbit = 270 + 5 * round;
    // sqrt(mu / r), at right angles to the radius, is the speed of a circular orbit, which keeps
    // the rounds from coming down. They start above the same pole, 5 m apart in height from 270 to
    // 305, and leave in directions one radian apart.
    const velocity = new Vector3().setFromCylindricalCoords(Math.sqrt(physics.mu / orbit), round, 0);
    physics.launch(new Vector3(0, orbit, 0), velocity);
  }
  return {
    prepare: () => physics.drive(1, followRoute(physics, terrain).steer),
    step: () => physics.step(STEP),
    result: () => placesOf(physics),
  };
}

async function boxesBesideTheTank(): Promise<Stage> {
  const { cellGround, planet, STEP } = await planets();
  const physics = planet(cellGround());
  const random = lcgRandom(11);
  const between = (low: number, high: number): number => low + (high - low) * random();
  for (let count = 0; count < 300; count++) {
    // Cannon takes half extents, so the boxes are 0.6 to 1.6 m wide and 0.4 to 1 m high. The order
    // of the random calls is part of the scene: another order gives other boxes and another
    // outcome.
    const shape = new Box(new Vec3(between(0.3, 0.8), between(0.2, 0.5), between(0.3, 0.8)));
    const box = new MarkedBody({ mass: 70 * shape.volume(), shape });
    const towards = new Vector3(between(-25, 25), physics.radius, between(-25, 25));
    copyPoint(physics.surfacePoint(towards, between(5, 15)), box.position);
    physics.world.addBody(box);
  }
  physics.drive(0.6, 0.4);
  return { step: () => physics.step(STEP), result: () => placesOf(physics) };
}

async function patches(): Promise<Stage> {
  const { cellGround, planet } = await planets();
  const terrain = cellGround();
  const { terrainColliders } = planet(terrain, { tank: false });
  return {
    // The number of patches made so far picks the next place, at every fourth point of the route.
    // The route must be long enough for all steps, as reading `normal` beyond its end would throw.
    step: () => terrainColliders.create(terrain.locations.route[4 * terrainColliders.created]!.normal, 1.5),
    // One row out of each patch stands for the whole in the outcome.
    result: () => terrainColliders.patches.flatMap(({ data }) => data[20]!),
  };
}

async function firstEntry(): Promise<Stage> {
  const { cellGround, planet } = await planets();
  let result: number[] = [];
  return {
    step() {
      const terrain = cellGround();
      const mesh = terrain.geometry({ widthSegments: 384, heightSegments: 192 });
      // Three leaves `boundingSphere` null until it is computed, so `geometry` has to have done
      // that.
      result = [mesh.boundingSphere!.radius, ...placesOf(planet(terrain))];
    },
    result: () => result,
  };
}

export const scenes: Scene[] = [
  {
    name: 'sphere: full throttle, eight rounds in flight',
    phases: [{ name: 'a step', steps: 3600 }],
    build: roundThePlanet,
  },
  {
    name: 'sphere: 300 sleepless boxes',
    phases: [{ name: 'a step', steps: 600, skip: 120 }],
    build: boxesBesideTheTank,
  },
  { name: 'sphere: a patch at 1.5 m', phases: [{ name: 'building', steps: 32 }], build: patches },
  { name: 'sphere: ground, mesh and physics', phases: [{ name: 'building', steps: 3 }], build: firstEntry },
];
