/*
 * Sets up a village under attack and plays it by script. Nine enemies stand in a ring, the player
 * drives with held keys, and at a fixed interval a blast hits near a house while the player fires
 * the next kind of round. One seeded stream decides where and how hard the blasts are, so the
 * order of its draws is part of the scene: one more draw changes every later blast.
 */
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import type { FlatGame } from '../../src/engine/runtime/start/flat-game';
import { lcgRandom } from '../../src/math/random-streams';
import { playableGame } from '../../tests/play/games/playable-game';
import type { Scene, Stage } from '../scene';

const ENEMIES = 9;
const ENEMY_DISTANCE = 70; // m from the village
const PLAYER_DISTANCE = 45; // m
const ROUNDS = ['ap', 'lob', 'he', 'cluster', 'rocket', 'breach'] as const;
/** Steps before the first shell. */
const CALM = 120;
/** Steps between two shells on the village. */
const SALVO = 100;

/**
 * Reads the game only while it is iterated. The heights go in as one sum, so a change in the
 * ground shows without listing every point.
 */
function* outcome({ registry, player, combat, terrain }: FlatGame): Iterable<number> {
  yield* player.pos.toArray();
  yield registry.entities.length;
  yield combat.debrisPool.items.length;
  for (const { pos, hp = 0, parts } of registry.entities) {
    yield* pos.toArray();
    yield hp;
    yield parts?.size ?? 0;
  }
  yield terrain.heights.reduce((sum, height) => sum + height, 0);
}

/** The player circles a village of the wide map that nine tanks defend and shells come down on. */
async function battle(): Promise<Stage> {
  const { game } = await playableGame('mode=contracts&world=wide&seed=4');
  const { places, registry, terrain, physics, battle, input, layers, surfaceStep, gun, player, loadoutControl } = game;
  const [village = places.start] = places.villages;
  // The list is made once, so a house stays a possible target whatever happens to it later.
  const houses = registry.entities.filter(
    ({ kind, pos }) => kind === 'house' && Math.hypot(pos.x - village.x, pos.z - village.z) < 60,
  );
  const random = lcgRandom(11);
  // The enemies stand 40° apart, and each of the types 0, 1 and 2 comes three times. The first is
  // at z + 70, the player starts at z + 45, so 25 m lie between them.
  for (let enemy = 0; enemy < ENEMIES; enemy++) {
    const angle = (enemy * 2 * Math.PI) / ENEMIES;
    const x = village.x + ENEMY_DISTANCE * Math.sin(angle);
    game.spawnEnemy(x, village.z + ENEMY_DISTANCE * Math.cos(angle), (enemy % 3) as 0 | 1 | 2);
  }
  const z = village.z + PLAYER_DISTANCE;
  physics.tank?.position.set(village.x, terrain.heightWithDeck(village.x, z) + 2.4, z);
  input.keys.KeyW = true;
  let step = -CALM;
  return {
    step() {
      // A remainder keeps the sign of the step, so A is held through the whole calm and on to step
      // 89. After that it is 90 steps down and 150 up.
      input.keys.KeyA = step % 240 < 90;
      if (step >= 0 && step % SALVO === 0) {
        // Without any house the index finds nothing, and the blast falls near the player instead.
        const target = houses[Math.floor(random() * houses.length)]?.pos ?? player.pos;
        const at = { x: target.x + 8 * random() - 4, y: target.y, z: target.z + 8 * random() - 4 };
        battle.explode(at, 15 + 10 * random(), 80 + 140 * random());
        // Step 0 gives 'ap', step 100 'lob', step 200 'he', and step 600 starts over. 'he' is not
        // selected as ammunition but asked for by the argument of `fire`.
        const round = ROUNDS[(step / SALVO) % ROUNDS.length] ?? 'ap';
        if (round !== 'he') loadoutControl.selectAmmo(round);
        gun.fire(round === 'he');
      }
      step++;
      layers.step(FIXED_STEP, surfaceStep.step);
    },
    stages: surfaceStep,
    result: () => outcome(game),
  };
}

export const scenes: Scene[] = [
  {
    name: 'battle for a village of the wide map',
    phases: [{ name: 'a step', steps: 3600, skip: CALM }],
    build: battle,
  },
];
