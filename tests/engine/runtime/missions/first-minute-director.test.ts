import { expect, test } from 'vitest';
import { FirstMinuteDirector } from '../../../../src/engine/runtime/missions/first-minute-director';

const port = { shots: 0, towerSupports: 2, towerUp: 1, rocketPhase: 'countdown', countdown: 41.5, rocketCore: true };

function director(seconds: number, snapshot: Partial<typeof port> = {}, target = 'support') {
  const made = new FirstMinuteDirector();
  made.choose(target);
  made.begin();
  made.update(seconds, { ...port, ...snapshot });
  return made.state();
}

test.each([
  ['a greeting', director(5), { title: 'Карась на связи', remaining: 41.5, symbol: '!' }],
  ['a nudge', director(13), { line: expect.stringMatching(/ракету\. Цель отмечена кольцом\.$/) }],
  ['help after a miss', director(13, { shots: 1 }), { line: expect.stringMatching(/^Опоры ещё держат/) }],
  ['another way', director(13, { shots: 1 }, 'fuel'), { line: expect.stringMatching(/^Бензовоз/), phase: 'aim' }],
  ['an unknown way', director(7, {}, 'toString'), { target: 'support', title: 'Соседу отменить космос' }],
  ['a foot gone', director(7, { towerSupports: 1 }), { phase: 'falling', symbol: '↓' }],
  [
    'the tower hit',
    director(7, { towerSupports: 1, rocketPhase: 'wreck' }),
    { phase: 'saved', line: expect.stringMatching(/^Башня/) },
  ],
  ['power cut', director(7, { rocketCore: false }), { phase: 'saved', line: expect.stringMatching(/^Питание/) }],
  ['too late', director(7, { rocketPhase: 'launch' }), { phase: 'launched', symbol: '↑' }],
])('%s', (_, state, expected) => {
  expect(state).toMatchObject(expected);
});

test('a won run waits for the tower to fall, but not for ever where it misses the rocket', () => {
  const made = new FirstMinuteDirector();
  made.begin();
  const phases = [1, 3, 9].map((seconds) => {
    for (; made.elapsed < seconds; ) made.update(0.5, { ...port, towerSupports: 1, rocketPhase: 'aborted' });
    return made.holdsTheEnd;
  });
  expect(phases).toEqual([true, true, false]);
});

test('waits for its begin', () => {
  const made = new FirstMinuteDirector();
  made.update(5, port);
  expect(made.state()).toMatchObject({ phase: 'ready', elapsed: 0, remaining: 60 });
});
