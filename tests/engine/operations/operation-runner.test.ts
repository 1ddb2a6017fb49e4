import { describe, expect, test } from 'vitest';
import { OperationRunner, type OperationSnapshot } from '../../../src/engine/operations/operation-runner';

const calm: OperationSnapshot = { interceptions: 0, detonations: 0 };
const train = (more: object = {}): OperationSnapshot['train'] => ({
  motor: true,
  cars: [
    { alive: true, guided: true },
    { alive: true, guided: true },
  ],
  speed: 4.5,
  travel: 0,
  ...more,
});

/** Plays an operation in which the world stays as given; ends with the result or after the given seconds. */
function play(id: string, world: Partial<OperationSnapshot>, seconds = 5) {
  const log: string[] = [];
  const runner = new OperationRunner(id, {
    begin: (begun) => log.push(begun),
    fail: (_, reason) => log.push(reason),
    snapshot: () => ({ ...calm, ...world }),
  });
  runner.begin();
  runner.begin();
  for (let time = 0; time < seconds; time += 0.1) {
    const result = runner.update(0.1);
    if (result) return { runner, log, ...result };
  }
  return { runner, log };
}

test.each<[string, Partial<OperationSnapshot>, boolean, string]>([
  ['launch', { rocket: { phase: 'aborted' } }, true, 'РОСКОСМОС В ОТПУСКЕ'],
  ['launch', { rocket: { phase: 'countdown', core: false } }, true, 'БАШНЯ ПОДПИСАЛА ОТКАЗ'],
  ['launch', { rocket: { phase: 'departed' } }, false, 'РАКЕТА УЛЕТЕЛА БЕЗ СПРОСА'],
  [
    'freight',
    {
      train: train({
        cars: [
          { alive: true, guided: true },
          { alive: true, guided: false },
        ],
      }),
    },
    true,
    'ГРУЗ ДО ДАЧИ НЕ ДОЕХАЛ',
  ],
  ['freight', { train: train({ motor: false, speed: 0 }) }, true, 'МАШИНИСТУ ВЫХОДНОЙ'],
  ['freight', { train: train({ travel: 241 }) }, false, 'СЮРПРИЗ ПРИБЫЛ В ДЕРЕВНЮ'],
  ['fishing', { detonations: 1, sub: { phase: 'destroyed' } }, false, 'УЛОВ С ПЕРИОДОМ ПОЛУРАСПАДА'],
  ['fishing', { interceptions: 1, sub: { phase: 'launched' } }, true, 'АТОМ ОТМЕНЯЕТСЯ'],
  ['coop', { coop: { released: true, escaped: 8, alive: 8 } }, true, 'ВОСЬМЕРО СВАЛИЛИ. ПЕТУХ ГЛАВНЫЙ.'],
])('%s with %j', (id, world, success, reason) => {
  const { runner, log, ...result } = play(id, world);
  expect(result).toEqual({ success, reason });
  expect(log).toEqual(success ? [id] : [id, reason]);
  expect(runner.update(0.1)).toBeUndefined();
});

test('nothing is won while birds are missing or a train is', () => {
  expect(play('coop', { coop: { released: true, escaped: 7, alive: 7 } }).runner.phase).toBe('active');
  expect(play('freight', {}).runner.phase).toBe('active');
});

describe('the clock', () => {
  test('shows what comes first and stands still once resolved', () => {
    expect(play('launch', { rocket: { phase: 'countdown', countdown: 60 } }, 1).runner.state().remaining).toBe(60);
    expect(play('freight', { train: train({ travel: 231 }) }, 1).runner.state().remaining).toBe(2);
    expect(play('fishing', { sub: { phase: 'armed', remaining: 7 } }, 1).runner.state().remaining).toBe(7);
    const { runner } = play('launch', { rocket: { phase: 'countdown', countdown: 60 } }, 1);
    runner.resolve(false, 'ТАНК НЕ ВЫДЕРЖАЛ: УДАР');
    runner.update(1);
    expect(runner.state().remaining).toBe(60);
  });

  test('ends a timed operation at its limit, a world mission never', () => {
    expect(play('coop', {}, 130)).toMatchObject({ success: false, reason: 'ДАЧНАЯ СМЕНА ЗАКОНЧИЛАСЬ' });
    const { runner } = play('cave-light', {}, 200);
    expect(runner.state()).toMatchObject({ phase: 'active', remaining: 0, untimed: true, next: 'cell-stranger' });
  });
});

test('an unknown id plays the first operation; the next one follows in the table', () => {
  expect(play('moon', {}).runner.state()).toMatchObject({ id: 'launch', next: 'freight' });
  expect(play('coop', {}).runner.state().next).toBe('descent');
  expect(play('cell-stranger', {}).runner.state().next).toBe('cell-orbit');
});
