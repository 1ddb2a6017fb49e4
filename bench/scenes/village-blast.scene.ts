/*
 * Times single explosions of high explosive in complete games on several wide maps. All games are
 * built first and their usable villages are put into one list. For each target, prepare brings the
 * tank near and lets the game run, and then the timed step sets off the blast, counts the parts
 * left standing and moves on to the next.
 */
import { Vector3 } from 'three';
import { AmmoTable } from '../../src/catalogues/ammunition';
import { putDown } from '../../src/engine/inspection/tank-members';
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import type { FlatGame } from '../../src/engine/runtime/start/flat-game';
import { playableGame } from '../../tests/play/games/playable-game';
import type { Scene, Stage } from '../scene';

const MAP_CODES = [4, 5, 6];
const EXPLOSIONS = 12;
const VILLAGE_RADIUS = 60; // m
const PLAYER_DISTANCE = 70; // m
/** The tank arrives, and the village gets its bodies. */
const CALM = 30;

/** For each village that has them, the point on the ground between its four innermost houses. */
function crossroads({ places, registry, terrain }: FlatGame): Vector3[] {
  const houses = registry.entities.filter(({ kind }) => kind === 'house').map(({ pos }) => pos);
  return places.villages.flatMap(({ x, z }) => {
    const away = (house: Vector3): number => Math.hypot(house.x - x, house.z - z);
    const near = houses.filter((house) => away(house) < VILLAGE_RADIUS).sort((a, b) => away(a) - away(b));
    if (near.length < 4) return [];
    const point = near.slice(0, 4).reduce((sum, house) => sum.addScaledVector(house, 1 / 4), new Vector3());
    // The mean height of the houses is dropped for that of the ground or deck here, plus half a
    // metre.
    return [point.setY(terrain.heightWithDeck(point.x, point.z) + 0.5)];
  });
}

/** Each step is one explosion of the whole game in another village: with crater, trees, parked cars and effects. */
async function villages(): Promise<Stage> {
  const targets: { game: FlatGame; point: Vector3 }[] = [];
  for (const code of MAP_CODES) {
    const { game } = await playableGame(`mode=sandbox&world=wide&seed=${code}`);
    targets.push(...crossroads(game).map((point) => ({ game, point })));
  }
  // Without this check a short list would fail only in the middle of a run, since the cast in
  // `target` hides the undefined. Targets beyond the twelfth are never hit.
  if (targets.length < EXPLOSIONS) throw new Error(`The maps have only ${targets.length} villages of four houses`);
  let next = 0;
  // `next` moves on only at the end of a step, so prepare and step work on the same village.
  const target = () => targets[next] as (typeof targets)[0];
  const standing: number[] = [];
  return {
    prepare() {
      const { game, point } = target();
      // Shifted along z towards the middle of the map: for a village at z = 200 the tank stands at
      // 130, for one at -200 at -130.
      putDown(game, point.x, point.z - Math.sign(point.z) * PLAYER_DISTANCE, 0);
      for (let step = 0; step < CALM; step++) game.layers.step(FIXED_STEP, game.surfaceStep.step);
    },
    step() {
      const { game, point } = target();
      const { he } = AmmoTable;
      game.battle.explode(point, he.radius, he.damage, 1, { ...he, id: 'he' });
      standing.push(game.registry.entities.reduce((sum, { parts }) => sum + (parts?.size ?? 0), 0));
      next++;
    },
    result: () => standing,
  };
}

/**
 * The phase has no skip: skipped steps run without prepare and would use up villages before the
 * clock starts.
 */
export const scenes: Scene[] = [
  {
    name: 'high explosive in a village of the game',
    phases: [{ name: 'explosion', steps: EXPLOSIONS }],
    build: villages,
  },
];
