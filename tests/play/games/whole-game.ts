import { setImmediate } from 'node:timers/promises';
import { createInspection } from '../../../src/engine/inspection/inspection-object';
import { playableGame } from './playable-game';

/** Three fixed steps to a picture. */
const FRAME_MS = 50;

export type WholeGame = Awaited<ReturnType<typeof wholeGame>>;

/** The game with all its real worlds, played through the frame loop and the keyboard. */
export async function wholeGame(query: string) {
  const { game, host } = await playableGame(query);
  return {
    game,
    host,
    tank: createInspection(game),
    key(code: string, isDown: boolean): void {
      host.events.dispatchEvent(Object.assign(new Event(isDown ? 'keydown' : 'keyup'), { code }));
    },
    /** Until the time is up or `beforeFrame` answers true. A world that loads meanwhile is waited for. */
    async play(seconds: number, beforeFrame?: () => unknown): Promise<void> {
      for (let time = 0; time < 1000 * seconds && beforeFrame?.() !== true; time += FRAME_MS) {
        host.frame(FRAME_MS);
        do await setImmediate();
        while (game.layers.active === 'loading');
      }
    },
  };
}

/** The paths of all numbers in plain data that are NaN. */
export function findNaN(value: unknown, path = ''): string[] {
  if (typeof value === 'number') return Number.isNaN(value) ? [path] : [];
  const isPlain =
    Array.isArray(value) || (value instanceof Object && Object.getPrototypeOf(value) === Object.prototype);
  return isPlain ? Object.entries(value).flatMap(([name, part]) => findNaN(part, `${path}.${name}`)) : [];
}
