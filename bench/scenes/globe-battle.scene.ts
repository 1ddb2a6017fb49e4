/*
 * Two benchmark scenes play around the village with the most houses on a globe map. Both get their
 * game from atVillage, which switches enemy mode off so that the scenes themselves decide who
 * appears and what is hit. The battle times whole game steps and tops up the defenders in the
 * untimed prepare. The shelling turns this round: its game steps run in prepare, and only the
 * explosion is timed.
 */
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { lcgRandom } from '../../src/math/random-streams';
import { putTankDown } from '../../src/worlds/arcade-globe-world/battle/return-from-lower';
import { globeGame } from '../../tests/play/games/globe-game';
import { contentOf } from '../../tests/worlds/arcade-globe-world/battle/real-content';
import type { Scene, Stage } from '../scene';

const ENEMIES = 9;
/** From the village's middle, m. */
const ENEMY_DISTANCE = 60;
const PLAYER_DISTANCE = 70;
/** Steps before the first shell, and between two. */
const CALM = 60;
const SALVO = 120;
const ROUNDS = ['ap', 'he', 'cluster', 'lob', 'pear', 'incendiary'] as const;
const EXPLOSIONS = 12;

async function atVillage() {
  const { game, world } = await globeGame(4);
  const content = contentOf(world);
  const village = content.villages.reduce((most, one) => (one.houses.length > most.houses.length ? one : most));
  // The same player has to last through the whole run, whatever the defenders hit.
  game.godMode.set(true);
  content.waves.enemyMode = false;
  world.globe.protection.clear();
  putTankDown({ ...world.globe, syncTank: () => world.globe.driver.jumped() }, village.site.point(0, PLAYER_DISTANCE));
  const step = (): void => game.layers.step(FIXED_STEP, game.surfaceStep.step);
  const result = (): number[] => content.entities.flatMap(({ pos, hp = 0, parts }) => [...pos, hp, parts?.size ?? 0]);
  return { game, world, content, village, step, result };
}

/** The player circles a village that shells come down on; nine tanks defend it, and each one lost is replaced. */
async function battle(): Promise<Stage> {
  const { game, world, content, village, step, result } = await atVillage();
  const { publicGame: keys } = game;
  const random = lcgRandom(11);
  // Counting from -60 matches the phase's skip: the skipped steps bring the counter to 0, so the
  // first salvo falls on the first timed step.
  let steps = -CALM;
  return {
    prepare() {
      const living = content.enemies.filter(({ alive, guard }) => alive && !guard).length;
      if (living >= ENEMIES) return;
      const angle = 2 * Math.PI * random();
      const place = village.site.point(ENEMY_DISTANCE * Math.sin(angle), ENEMY_DISTANCE * Math.cos(angle));
      // One tank at most joins per step. If the place is taken, the next step tries again at a new
      // angle, as the random stream has moved on.
      if (content.ctx.canOccupy(place)) content.reinforcements.spawnEnemy((living % 3) as 0 | 1 | 2, place);
    },
    step() {
      keys.move(1, steps % 240 < 90 ? 1 : 0);
      // Over 3600 steps this makes 30 salvos, at 0, 120 and so on up to 3480, and the six rounds
      // come back after 720 steps.
      if (steps >= 0 && steps % SALVO === 0) {
        const { pos } = village.houses[Math.floor(random() * village.houses.length)]!;
        world.combatRuntime.explode(pos, 15 + 10 * random(), 80 + 140 * random());
        const round = ROUNDS[(steps / SALVO) % ROUNDS.length]!;
        if (round !== 'he') keys.ammo(round);
        keys.fire(round === 'he');
      }
      steps++;
      step();
    },
    stages: world.stages,
    result,
  };
}

async function shelling(): Promise<Stage> {
  const { world, content, step, result } = await atVillage();
  const houses = content.villages.flatMap((village) => village.houses);
  let shells = 0;
  return {
    prepare() {
      for (let calm = 0; calm < CALM; calm++) step();
    },
    // Stepping by three spreads the hits: with ten houses the order is 0, 3, 6, 9, 2, 5. A house
    // comes up twice early only if the number of houses is divisible by three.
    step: () => void world.combatRuntime.explode(houses[(3 * shells++) % houses.length]!.pos, 34, 150),
    result,
  };
}

export const scenes: Scene[] = [
  { name: 'globe battle', phases: [{ name: 'a step', steps: 3600, skip: CALM }], build: battle },
  {
    name: 'high explosive in a village of the globe',
    phases: [{ name: 'explosion', steps: EXPLOSIONS }],
    build: shelling,
  },
];
