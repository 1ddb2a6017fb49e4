/*
 * Plays a fight in which the tank circles and shoots at each enemy in turn. `prepare` steers,
 * heals, picks the round and aims off the clock, and leaves in `isAimed` whether the timed `step`
 * is to fire before it advances the game.
 */
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { driveTo } from '../../tests/play/bots/cell-bot';
import { cellGame, OPERATION } from '../../tests/play/games/cell-game';
import type { Scene, Stage } from '../scene';

const STEPS = 3600;
/** Until this step the enemies are healed, so that all five stay awake; after it they die and break. */
const HEALED_UNTIL = 3000;
const ROUNDS = ['ap', 'dart', 'lob', 'cluster', 'rocket', 'breach'] as const;
/** The tank circles between the pores: m and rad/s. */
const CIRCLE = { x: 0, z: 22, radius: 20, pace: 0.22 };

async function fight(): Promise<Stage> {
  const { game, world } = await cellGame(OPERATION);
  const { player, aim, publicGame: keys, layers, surfaceStep } = game;
  const { creatures } = world.parts.progress;
  game.godMode.set(true);
  // Alerted from the start, so that none waits to notice the tank.
  for (const enemy of creatures) enemy.alerted = true;
  let step = 0;
  let shots = 0;
  let isAimed = false;
  return {
    prepare() {
      const angle = CIRCLE.pace * step * FIXED_STEP;
      driveTo(game, { x: CIRCLE.x + CIRCLE.radius * Math.sin(angle), z: CIRCLE.z + CIRCLE.radius * Math.cos(angle) });
      // Health is 1e6 up to step 2998, set to 20 in steps 2999 and 3000, and left alone from then
      // on.
      if (step++ <= HEALED_UNTIL) for (const enemy of creatures) enemy.hp = step < HEALED_UNTIL ? 1e6 : 20;
      isAimed = player.reload <= 0;
      if (!isAimed) return;
      // The round uses the count before it goes up, the target the count after: the first shot is
      // 'ap' at creature 1. With six rounds and five enemies, a pair repeats only after 30 shots.
      const ammo = ROUNDS[shots++ % ROUNDS.length]!;
      keys.ammo(ammo);
      aim.aimTurretAt(creatures[shots % creatures.length]!.aimPoint().toArray(), ammo, 1);
    },
    step() {
      if (isAimed) keys.fire(false);
      layers.step(FIXED_STEP, surfaceStep.step);
    },
    result: () => [...player.pos, ...creatures.flatMap(({ pos, hp }) => [...pos, hp])],
  };
}

export const scenes: Scene[] = [
  { name: 'fight in the cell world', phases: [{ name: 'a step', steps: STEPS }], build: fight },
];
