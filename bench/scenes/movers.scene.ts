/*
 * Times moving things without a whole game around them: patrolling vehicles, and birds let out of
 * their coop. In both, a step advances the physics first and then updates the movers, and the
 * final positions make up the outcome.
 */
import { Vector3 } from 'three';
import type { CoopContext } from '../../src/engine/contracts/structure-context';
import { ChickenCoop } from '../../src/engine/structures/flock/chicken-coop';
import { RoadVehicle } from '../../src/engine/structures/vehicles/road-vehicle';
import { structureYard } from '../../tests/engine/structures/structure-yard';
import { road } from '../../tests/engine/structures/vehicles/road';
import type { Scene, Stage } from '../scene';

const STEP = 1 / 60;
const TYPES = ['car', 'truck', 'tanker', 'apc'] as const;

/** The player decides how much the patrols cost: near him they are on springs. */
function patrols(distance: number): Stage {
  const { traffic, player, physics } = road();
  // A square of four by four, 90 m apart, from -135 to 135 on both axes. The type follows the
  // column, so each type appears four times.
  const vehicles = Array.from({ length: 16 }, (_, index) => {
    const type = TYPES[index % 4];
    return new RoadVehicle(traffic, ((index % 4) - 1.5) * 90, (Math.floor(index / 4) - 1.5) * 90, true, type);
  });
  player.set(0, 0, distance);
  return {
    step() {
      physics.step(STEP);
      for (const vehicle of vehicles) vehicle.update(STEP);
    },
    result: () => vehicles.flatMap(({ pos }) => pos.toArray()),
  };
}

function looseFlock(): Stage {
  const { context, physics } = structureYard({ ground: 5 });
  const coopContext: CoopContext = {
    ...context,
    // Flat ground, to go with the yard's height of 5 on which the coop stands. A caller's own
    // vector is filled if it passes one.
    normal: (_x, _z, out = new Vector3()) => out.set(0, 1, 0),
    registerBird() {},
    registerFlock() {},
  };
  const { flock } = new ChickenCoop(coopContext, { x: 0, y: 5, z: 0 }, { half: 200 });
  flock.release();
  return {
    step() {
      physics.step(STEP);
      flock.update(STEP);
    },
    result: () => flock.birds.flatMap(({ pos }) => pos.toArray()),
  };
}

/**
 * At 60 steps a second: one second to settle, then fifteen under the clock.
 */
const phases = [{ name: 'a step', steps: 900, skip: 60 }];

export const scenes: Scene[] = [
  { name: '16 patrols far away', phases, build: () => patrols(2000) },
  { name: '16 patrols around the player', phases, build: () => patrols(0) },
  { name: 'eight birds on the run', phases, build: looseFlock },
];
