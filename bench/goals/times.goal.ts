import { battleStepGoal, type Goals, ms, type Reading } from '../goal';
import type { Timing } from '../timing';

/** The goals that are read off the scenes' times. */
export const goals: Goals = (timingsOf) => {
  const timingOf = async (scene: string): Promise<Timing> => (await timingsOf(scene))[0]!;
  const median = async (scene: string, limit: number): Promise<Reading> =>
    ms(`${scene}, median`, (await timingOf(scene)).median, limit);

  return [
    {
      name: '300 boxes beside the driving tank, against the compiled engine',
      async measure() {
        const compiled = await timingsOf('300 boxes, compiled engine');
        const ours = await timingsOf('300 boxes');
        return ours.map(({ phase, median }, index) => ms(`${phase}, median`, median, compiled[index]?.median ?? 0));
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
