import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { driveTo } from '../../tests/play/bots/cell-bot';
import { breakOff, caveGame } from '../../tests/play/games/cave-game';
import type { Scene, Stage } from '../scene';

export const FOUNDRY_BATTLE = 'battle in the foundry of the underworld';

const ROUNDS = ['ap', 'cluster', 'needle', 'incendiary', 'buck', 'pear', 'breach'] as const;
/** The steps at which sluice, valve and magnet go off. */
const SET_OFF = [300, 1200, 2100];
/** To and fro before the halls, m. */
const TOUR = [
  { x: 0, z: -30 },
  { x: 10, z: -80 },
];
/** Steps before the clock starts, and for each leg of the tour. */
const CALM = 120;
const LEG = 500;

/** The tank drives through the foundry and fires all it has at halls and furnaces, while the three mechanisms go off. */
async function foundryBattle(): Promise<Stage> {
  const { game, world } = await caveGame();
  const { publicGame: keys, player, aim, layers, surfaceStep } = game;
  game.godMode.set(true);
  let step = -CALM;
  let shots = 0;
  return {
    stages: world.stages,
    prepare() {
      if (step++ < 0) return;
      driveTo(game, TOUR[Math.floor(step / LEG) % TOUR.length]);
      const mechanism = world.mechanisms[SET_OFF.indexOf(step)];
      if (mechanism) breakOff(mechanism.structure, mechanism.trigger);
      if (player.reload > 0) return;
      const ammo = ROUNDS[shots++ % ROUNDS.length]!;
      const { x, z } = world.furnaces[shots % 3]!.pos;
      keys.ammo(ammo);
      aim.aimTurretAt([x + 14 * Math.sin(shots), 5, z], ammo, 0.8);
      keys.fire(false);
      keys.fire(true);
    },
    step: () => layers.step(FIXED_STEP, surfaceStep.step),
    result: () => [...player.pos.toArray(), ...world.cave.structures.map(({ parts }) => parts.size)],
  };
}

export const scenes: Scene[] = [
  { name: FOUNDRY_BATTLE, phases: [{ name: 'a step', steps: 3600, skip: CALM }], build: foundryBattle },
];
