import { expect, test } from 'vitest';
import { createRuntimeJournal } from '../../src/store/runtime-journal';
import { SafeStorage } from '../../src/store/safe-storage';

function openJournal(stored?: string, context: () => Record<string, unknown> = () => ({ seed: 7 })) {
  const storage = new SafeStorage(() => undefined);
  if (stored !== undefined) storage.setItem('tank_runtime_journal', stored);
  const page = { events: new EventTarget(), version: () => '1', time: 0, now: () => page.time };
  return { journal: createRuntimeJournal(storage, context, page), page, storage };
}

test('keeps the last 32 failures, cut to length, with their context', () => {
  const { journal, storage } = openJournal();
  for (let i = 0; i < 40; i++) journal.record('explosion-error', new Error(`${i} ${'x'.repeat(1000)}`), { radius: i });
  const kept = storage.read<{ message: string }[]>('tank_runtime_journal', []);
  expect(kept).toHaveLength(32);
  expect(kept[0]).toMatchObject({ seed: 7, radius: 8 });
  expect(kept[0]?.message).toHaveLength(800);
  expect(journal.state()).toMatchObject({ version: '1', context: { seed: 7 } });
});

test('a burst of one failure is one entry', () => {
  const { journal, page } = openJournal();
  for (page.time = 0; page.time < 3500; page.time += 500) journal.record('obstacle-error', 'stuck');
  expect(journal.state().entries.map((entry) => entry.time)).toEqual([0, 3000]);
});

test.each(['{', '{}', '[null, 3]'])('starts empty over the damaged list %s', (stored) => {
  const { journal, page } = openJournal(stored, () => {
    throw new Error('no context yet');
  });
  page.events.dispatchEvent(Object.assign(new Event('error'), { message: 'lost' }));
  page.events.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: undefined }));
  expect(journal.state().entries).toMatchObject([
    { type: 'browser-error', message: 'lost' },
    { type: 'promise-error', message: 'undefined' },
  ]);
});
