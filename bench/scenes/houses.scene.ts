/*
 * Measures what houses cost when they are blown up and when they are built. The explosion scenes
 * prepare all their crossroads before the clock starts, each in a yard of its own, and spend one
 * per step. The building scene makes a new yard and a new village within each step.
 */
import { Vector3 } from 'three';
import { buildHouse } from '../../src/engine/structures/buildings/house-builder';
import type { DestructibleStructure } from '../../src/engine/structures/model/destructible-structure';
import { structureYard } from '../../tests/engine/structures/structure-yard';
import type { Scene, Stage } from '../scene';

/**
 * Also the number of timed steps, so no crossroads is hit twice; with more steps the index would
 * wrap round to ruins.
 */
const CROSSINGS = 12;
const CROSSROADS = [
  [-9, -9],
  [9, -9],
  [-9, 9],
  [9, 9],
] as const;
/**
 * Eight to a row at 20 m, they fill six rows and seven places of a seventh: the last, index 54,
 * stands at x = 50, z = 50.
 */
const VILLAGE = 55;

const standing = (houses: readonly DestructibleStructure[]): number =>
  houses.reduce((sum, { parts }) => sum + parts.size, 0);

/** Each step blows up another crossroads of four untouched houses: cover, damage, collapse and debris. */
function explosions(radius: number, damage: number): Stage {
  const centre = new Vector3(0, 1, 0);
  const places = Array.from({ length: CROSSINGS }, () => {
    const { context } = structureYard();
    return { context, houses: CROSSROADS.map(([x, z]) => buildHouse(context, { x, y: 0, z })) };
  });
  let next = 0;
  let left = 0;
  return {
    step() {
      const { context, houses } = places[next++ % CROSSINGS] as (typeof places)[0];
      const exposures = context.physics.blastExposures(
        centre,
        houses.flatMap((house) => house.blastTargets(centre, radius)),
      );
      // The exposures of all four houses are worked out before the first is damaged, so the order
      // of this loop doesn't change what shields what.
      for (const house of houses) house.blast(centre, radius, damage, exposures);
      // Overwritten by each step: the outcome tells only of the last crossroads.
      left = standing(houses);
    },
    result: () => [left],
  };
}

/** Each step builds the houses of a whole wide map. */
function villages(): Stage {
  let houses: DestructibleStructure[] = [];
  return {
    step() {
      const { context } = structureYard();
      houses = Array.from({ length: VILLAGE }, (_, index) =>
        buildHouse(context, { x: (index % 8) * 20 - 70, y: 0, z: Math.floor(index / 8) * 20 - 70, yaw: 0.3 * index }),
      );
    },
    result: () => [standing(houses)],
  };
}

export const scenes: Scene[] = [
  {
    name: 'shell among four houses',
    phases: [{ name: 'explosion', steps: CROSSINGS }],
    // Radius and damage equal those of `ap` in the ammunition table, and below those of `he`, but
    // they are copies: a change there doesn't reach these scenes.
    build: () => explosions(15, 62),
  },
  {
    name: 'high explosive among four houses',
    phases: [{ name: 'explosion', steps: CROSSINGS }],
    build: () => explosions(34, 220),
  },
  { name: '55 houses', phases: [{ name: 'building', steps: 5 }], build: villages },
];
