/*
 * Turns scene timings into readings, with no measuring of its own. Most limits are fixed times in
 * ms, but the boxes are compared with the same scene on the compiled engine.
 */
import { battleStepGoal, type Goals, ms, type Reading } from '../goal';
import type { Timing } from '../timing';

/** The goals that are read off the scenes' times. */
export const goals: Goals = (timingsOf) => {
  // Takes the scene's first timing; with an empty list, reading its median would throw.
  const timingOf = async (scene: string): Promise<Timing> => (await timingsOf(scene))[0]!;
  const median = async (scene: string, limit: number): Promise<Reading> =>
    ms(`${scene}, median`, (await timingOf(scene)).median, limit);

  return [
    {
      name: '300 boxes and a driving tank, against the compiled engine',
      async measure() {
        // The limit moves with the machine: if the compiled engine's median is 4 ms, a factor of
        // 1.5 allows 6 ms. Each scene therefore needs a twin whose name ends in ", compiled
        // engine".
        const against = async (scene: string, what: string, factor: number): Promise<Reading> => {
          const compiled = await timingOf(`${scene}, compiled engine`);
          return ms(what, (await timingOf(scene)).median, factor * compiled.median);
        };
        return [
          await against('300 boxes', 'falling, median: level with it', 1),
          await against('300 boxes, sleep off', 'sleep off, median: 1.5 times its time', 1.5),
        ];
      },
    },
    battleStepGoal('battle for a village of the wide map', timingsOf),
    {
      name: 'one explosion among four houses',
      measure: async () => [
        await median('shell among four houses', 8),
        await median('high explosive among four houses', 8),
        await median('high explosive in a village of the game', 8),
      ],
    },
    {
      name: 'start-up pass',
      measure: async () => [await median('classic map', 800), await median('wide map', 2500)],
    },
  ];
};
