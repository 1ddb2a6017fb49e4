import { expect, test, vi } from 'vitest';

import { BattleFeed } from '../../../../src/engine/runtime/state/battle-feed';
import { Scoreboard } from '../../../../src/engine/runtime/state/scoreboard';
import { FakePage } from '../../../play/fake-page';

test('points count with and without a line; lines make room at once and leave after 3.8 s', () => {
  vi.useFakeTimers();
  const after = (ms: number, action: () => void) => {
    const timer = setTimeout(action, ms);
    return () => clearTimeout(timer);
  };
  const page = new FakePage();
  const board = new Scoreboard();
  const feed = new BattleFeed({ page, after }, board);
  feed.reward(50);
  feed.reward(0, 'ПУСТО');
  expect([board.score, feed.lines]).toEqual([50, ['ПУСТО  +0']]);
  vi.advanceTimersByTime(1000);
  for (const text of ['РАЗ', 'ДВА', 'ТРИ']) feed.message(text);
  expect(feed.lines).toEqual(['РАЗ', 'ДВА', 'ТРИ']);
  vi.advanceTimersByTime(3700);
  expect(feed.lines).toHaveLength(3);
  vi.advanceTimersByTime(200);
  expect(feed.lines).toEqual([]);
  vi.useRealTimers();
});
