import { setImmediate } from 'node:timers/promises';
import { Vector3 } from 'three';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { Underworld } from '../../../src/worlds/underworld';
import type { CaveCreature, SpawnSite } from '../../../src/worlds/underworld/cave-life';
import { SPECIES } from '../../../src/worlds/underworld/creatures/species';
import { playableGame, stepGame } from './playable-game';

export const FREE_RANGE = 'mode=sandbox&world=classic&seed=7';

export function underworldOf(game: FlatGame): Underworld {
  const world = game.layers.lower;
  if (!(world instanceof Underworld)) throw new Error(`The underworld did not load: ${game.layers.state().error}`);
  return world;
}

/** The whole game with the player in the underworld and nobody spared. */
export async function caveGame(query = FREE_RANGE) {
  const { game, host } = await playableGame(query);
  game.godMode.set(false);
  if (game.layers.active === 'surface') await game.travel.enterUnderworld();
  return { game, host, world: underworldOf(game) };
}

/** Runs a script that yields before every step of the game; false when the time or the run ends first. */
export async function play(game: FlatGame, script: Iterator<unknown>, seconds: number): Promise<boolean> {
  for (let time = 0; time < seconds && !game.run.ended; time += FIXED_STEP) {
    if (script.next().done) return true;
    stepGame(game);
    while (game.layers.active === 'loading') await setImmediate();
  }
  return false;
}

/** Breaks one part off a structure, as a shot would. */
export function breakOff(structure: { release(id: number): unknown; settle(): void }, part: number): void {
  structure.release(part);
  structure.settle();
}

/** Takes the cave's own creatures out of a test that is not about them. */
export function emptyCave({ cave }: Underworld): void {
  for (const { body } of cave.life.creatures) cave.physics.remove(body);
  cave.life.creatures.length = 0;
  cave.life.breed = undefined;
}

/** A creature that stands still and notes what is done to it. Rounds meet it on a wall across z, 20 m wide. */
export function standIn({ type, x, y = 0, z, id }: SpawnSite) {
  const pos = new Vector3(x, y, z);
  const notes = { taken: [] as number[], updates: [] as number[] };
  const creature: CaveCreature = {
    ...{ kind: 'structure', type, species: SPECIES[type], index: id, pos, yaw: 0, alive: true, alerted: false },
    ...{ radius: 3.5, hitR: 3.5, contactRadius: 12 },
    hit: (damage) => notes.taken.push(damage),
    shove: (aside, ahead) => pos.set(pos.x + aside, pos.y, pos.z + ahead),
    update: (dt) => void notes.updates.push(dt),
    aimPoint: () => pos,
    state: () => ({ type, id }),
    segmentContact(from, to) {
      const fraction = (pos.z - from.z) / (to.z - from.z);
      const point = from.clone().lerp(to, fraction);
      return fraction >= 0 && fraction <= 1 && Math.abs(point.x - pos.x) < 10 ? { fraction, point } : undefined;
    },
  };
  return Object.assign(creature, notes);
}
