import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { driveTo } from '../../tests/play/bots/cell-bot';
import { caveGame } from '../../tests/play/games/cave-game';
import type { Scene, Stage } from '../scene';

export const CAVE_FIGHT = 'fight with six creatures among the fungi';

const ROUNDS = ['ap', 'dart', 'cluster', 'needle', 'incendiary', 'buck'] as const;
const PACK = ['spider', 'bat', 'spider', 'brute', 'bat', 'spider'] as const;
/** The tank circles through the fungi by the shaft: m and rad/s. */
const CIRCLE = { x: 0, z: -92, radius: 22, pace: 0.2 };
/** The pack starts this far from the circle's middle, m. */
const AMBUSH = 40;
/** Until this step the pack is healed, so that all six stay awake; after it they die and burst. */
const HEALED_UNTIL = 3000;
/** Steps before the clock starts. */
const CALM = 120;

async function caveFight(): Promise<Stage> {
  const { game, world } = await caveGame();
  const { publicGame: keys, player, aim, layers, surfaceStep } = game;
  game.godMode.set(true);
  const pack = PACK.flatMap((type, id) => {
    const site = { type, id, x: CIRCLE.x + AMBUSH * Math.sin(id), z: CIRCLE.z + AMBUSH * Math.cos(id) };
    return world.cave.life.spawn(site) ?? [];
  });
  for (const creature of pack) creature.hit(1, creature.pos);
  let step = -CALM;
  let shots = 0;
  let isAimed = false;
  return {
    stages: world.stages,
    prepare() {
      const angle = CIRCLE.pace * step * FIXED_STEP;
      driveTo(game, { x: CIRCLE.x + CIRCLE.radius * Math.sin(angle), z: CIRCLE.z + CIRCLE.radius * Math.cos(angle) });
      if (step++ <= HEALED_UNTIL) for (const creature of pack) creature.hp = step < HEALED_UNTIL ? 1e6 : 10;
      isAimed = step > 0 && player.reload <= 0;
      if (!isAimed) return;
      const ammo = ROUNDS[shots++ % ROUNDS.length]!;
      const { x, y, z } = pack[Math.floor(1.2 * shots) % pack.length]!.aimPoint();
      keys.ammo(ammo);
      aim.aimTurretAt([x, y, z], ammo, 1);
    },
    step() {
      if (isAimed) keys.fire(false);
      layers.step(FIXED_STEP, surfaceStep.step);
    },
    result: () => [...player.pos, ...pack.flatMap(({ pos, alive }) => [...pos, Number(alive)])],
  };
}

export const scenes: Scene[] = [
  { name: CAVE_FIGHT, phases: [{ name: 'a step', steps: 3600, skip: CALM }], build: caveFight },
];
