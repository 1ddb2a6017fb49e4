import type { Timing } from './timing';

/** A figure beside the limit that it is to stay under. */
export interface Reading {
  what: string;
  figure: number;
  limit: number;
  unit: 'ms' | 'kB' | 'MB' | 'calls' | 'programs' | 'works' | 'thousand' | 'M operations';
  /** Lines that say what the figure is made of. */
  details?: string[];
}

/** Something that the game promises of its speed or size. */
export interface Goal {
  name: string;
  /** A text in place of the readings says why there are none. */
  measure(): Promise<Reading[] | string>;
}

/** What a file `goals/*.goal.ts` exports as `goals`. `timingsOf` plays a scene, once in a run, and tells its phases. */
export type Goals = (timingsOf: (scene: string) => Promise<Timing[]>) => Goal[];

export const ms = (what: string, figure: number, limit: number): Reading => ({ what, figure, limit, unit: 'ms' });

/** The goal that the battle of every world is held to. */
export function battleStepGoal(scene: string, timingsOf: Parameters<Goals>[0]): Goal {
  return {
    name: `one step of the ${scene}`,
    async measure() {
      const { median, most, worst } = (await timingsOf(scene))[0]!;
      return [ms('median', median, 2), ms('95 %', most, 5), ms('worst', worst, 25)];
    },
  };
}
