import { expect, test, vi } from 'vitest';
import { BattleFeed } from '../../../../src/engine/runtime/state/battle-feed';
import { RewardBanner } from '../../../../src/engine/runtime/state/reward-banner';
import { Scoreboard } from '../../../../src/engine/runtime/state/scoreboard';
import { fakeHost } from '../../../play/fake-host';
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

test('the banner of a mischief tells its points and its place in a chain, and goes', () => {
  const host = fakeHost();
  const words = { strong: { textContent: '' }, span: { textContent: '' } };
  host.page.element = () => ({ querySelector: (name: keyof typeof words) => words[name] }) as never;
  const isShown = () => host.page.classes.has('arcade-reward show');
  const banner = new RewardBanner(host);
  banner.show('ПОЕЗД С РЕЛЬСОВ', 300);
  expect([words.strong.textContent, words.span.textContent]).toEqual(['ПОЕЗД С РЕЛЬСОВ', '+300']);
  host.frame(2000);
  const pops = vi.spyOn(host.page, 'className');
  banner.show('ОБВАЛ', 150, 3);
  // It pops up anew.
  expect(pops.mock.calls.map(([, , on]) => on)).toEqual([false, true]);
  expect(words.span.textContent).toBe('+150 · ШАЛОСТЬ ×1.50');
  host.frame(2000);
  expect(isShown()).toBe(true);
  host.frame(600);
  expect(isShown()).toBe(false);
});
