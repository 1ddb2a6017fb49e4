import { expect, test } from 'vitest';
import { type DescentSnapshot, DescentStory } from '../../../src/engine/operations/descent-story';

test('the way down and home, told stage by stage', () => {
  const story = new DescentStory();
  const way: [DescentSnapshot, string][] = [
    [{ layer: 'surface', gate: { opened: false } }, 'ice'],
    [{ layer: 'surface', gate: { opened: true } }, 'descend'],
    [{ layer: 'loading' }, 'ice'],
    [{ layer: 'lower', lower: { remaining: 3 } }, 'sluice'],
    [{ layer: 'lower', lower: { remaining: 3, sluice: true, cooling: { ready: false } } }, 'quench'],
    [{ layer: 'lower', lower: { remaining: 2, sluice: true, cooling: { ready: true } } }, 'foundry'],
    [{ layer: 'cell' }, 'foundry'],
    [{ layer: 'lower', lower: { remaining: 0, sluice: true } }, 'dock'],
    [{ layer: 'lower', lower: { remaining: 0, sluice: true, flight: true } }, 'lift'],
    [{ layer: 'surface' }, 'quake'],
    [{ layer: 'surface', apocalypse: { phase: 'boss', boss: true } }, 'boss'],
    [{ layer: 'surface', apocalypse: { phase: 'defeated', boss: false } }, 'complete'],
  ];
  for (const [snapshot, stage] of way) {
    expect(story.update(1, snapshot)).toBe(false);
    expect(story.state().stage).toBe(stage);
    if (snapshot.lower?.remaining === 2) expect(story.state().hint).toMatch(/ Печи: 1\/3\.$/);
  }
  const end: DescentSnapshot = { layer: 'surface', apocalypse: { phase: 'defeated', boss: false } };
  expect([1, 2, 3, 4, 5].map(() => story.update(1, end))).toEqual([false, false, false, false, true]);
  expect(story.state()).toMatchObject({ index: 7, steps: 7, complete: true });
});
