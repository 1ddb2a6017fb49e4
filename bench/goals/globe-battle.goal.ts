/*
 * Reads two globe scenes from the timings handed in: a battle step is limited by median, 95 % and
 * worst, a crater blast by its median alone.
 */
import { type Goals, ms } from '../goal';

export const goals: Goals = (timingsOf) => [
  {
    name: 'one step of the globe battle',
    async measure() {
      const { median, most, worst } = (await timingsOf('globe battle'))[0]!;
      return [ms('median', median, 3), ms('95 %', most, 7), ms('worst', worst, 30)];
    },
  },
  {
    name: 'high explosive in a village of the globe, with its crater',
    async measure() {
      const { median } = (await timingsOf('high explosive in a village of the globe'))[0]!;
      return [ms('median', median, 12)];
    },
  },
];
