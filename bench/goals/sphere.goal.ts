/*
 * Holds the sphere's ground and physics to limits in ms, all read from scene timings.
 */
import { type Goals, ms } from '../goal';

export const goals: Goals = (timingsOf) => [
  {
    name: "ground and physics of a sphere, on the cell planet's land",
    async measure() {
      // Puts the prefix on the scene's name, so a scene renamed without it is no longer found.
      const timingOf = async (scene: string) => (await timingsOf(`sphere: ${scene}`))[0]!;
      // Kept, as three of the readings share it.
      const drive = await timingOf('full throttle, eight rounds in flight');
      return [
        ms('a step at full throttle, median', drive.median, 0.2),
        ms('a step at full throttle, 95 %', drive.most, 0.5),
        ms('a step at full throttle, worst', drive.worst, 12),
        ms('300 sleepless boxes, median', (await timingOf('300 sleepless boxes')).median, 2.5),
        ms('a patch at 1.5 m, median', (await timingOf('a patch at 1.5 m')).median, 6),
        ms("first entry's share, median", (await timingOf('ground, mesh and physics')).median, 300),
      ];
    },
  },
];
