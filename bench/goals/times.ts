/*
 * Builds goals whose figures come from timed scenes. Building the list times nothing: a scene is
 * asked for through `timingsOf` once a goal's `measure` runs. The awaits follow one another, so
 * one scene has finished before the next is asked for and the two don't compete for the machine.
 */
import type { Goal, Reading } from '../goal';
import type { Timing } from '../timing';

const ms = (what: string, figure: number, limit: number): Reading => ({ what, figure, limit, unit: 'ms' });

/** The goals that are read off the scenes' times. */
export function timeGoals(timingsOf: (scene: string) => Promise<Timing[]>): Goal[] {
  // Reads the first phase alone, so the scene must have at least one, and later phases don't count
  // towards the goal.
  const timingOf = async (scene: string): Promise<Timing> => (await timingsOf(scene))[0]!;
  const median = async (scene: string, limit: number): Promise<Reading> =>
    ms(`${scene}, median`, (await timingOf(scene)).median, limit);

  return [
    {
      name: '300 boxes beside the driving tank, against the compiled engine',
      async measure() {
        const compiled = await timingsOf('300 boxes, compiled engine');
        const ours = await timingsOf('300 boxes');
        // Phases are paired by their place, so both scenes must list them in the same order. One
        // without a partner gets the limit 0, which no time can be under.
        return ours.map(({ phase, median }, index) => ms(`${phase}, median`, median, compiled[index]?.median ?? 0));
      },
    },
    {
      name: 'one step of a battle of 60 s',
      async measure() {
        const { median, most, worst } = await timingOf('battle for a village of the wide map');
        return [ms('median', median, 2), ms('95 %', most, 5), ms('worst', worst, 25)];
      },
    },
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
}
