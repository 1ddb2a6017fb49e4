/**
 * What the game has reached where a goal has long been out of its reach, by goal and figure: the worst of three runs on a
 * quiet machine, as waits and frames vary by a third there. The bench holds it to that and a tenth more, and prints the
 * goal beside it as a wish: a goal that is always missed tells nobody of a slower step.
 */
export const REACHED: Readonly<Record<string, Readonly<Record<string, number>>>> = {
  "main thread's time for a frame of a battle: low quality, 4 times slower, nothing drawn": {
    'a village of the wide map, median': 32.4,
    'the globe, median': 22.1,
    'the cell world, median': 15.4,
    'the cell planet, median': 20.2,
    "the underworld's foundry, median": 20.6,
    'the boss fight, median': 29.3,
  },
  'garbage of one quiet step': {
    'classic map, driving': 21.3,
    'wide map, driving': 20.7,
    'globe, driving': 21.5,
    'cell planet, driving': 21.1,
  },
  'draw calls at the start of the cell world': { low: 156 },
  '300 boxes and a driving tank, against the compiled engine': {
    'falling, median: level with it': 0.82,
    'sleep off, median: 1.5 times its time': 1.68,
  },
  'the wait for the wide map': {
    'longest blocking task': 17.8,
    'from the address to the first whole picture': 39.6,
  },
  'the wait for the cell planet': { 'from the way in to the first picture': 32.9 },
  'the wait for the globe': { 'from the way in to the first picture': 27.4 },
  'the wait for the cell world': { 'from the way in to the first picture': 11.2 },
  'the wait for the underworld': { 'from the way in to the first picture': 21.7 },
};
