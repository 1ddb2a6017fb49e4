import { expect, test } from 'vitest';
import { type OpenedPage, openPage } from '../play/opened-page/opened-page';
import { whatIsRead } from '../play/opened-page/what-is-read';

const readDialogs = (page: OpenedPage): string[] =>
  ['settings', 'garage'].flatMap((name) => {
    page.press(`${name}-open`);
    const lines = whatIsRead(page.element(`${name}-dialog`));
    page.press(`#${name}-dialog .close`);
    return lines;
  });

test('what the player has chosen is found again at his next visit', async () => {
  const first = await openPage('?world=classic&mode=sandbox&seed=3');
  const untouched = readDialogs(first);
  first.press('startBtn');
  // Only the last of the paints that he has tried counts.
  for (const key of ['KeyB', 'KeyG', 'KeyG', 'KeyN', 'KeyP']) first.key(key);
  first.press('settings-open');
  first.choose('quality', '1');
  first.choose('sens', '150');
  first.choose('vol', '20');
  first.press('god-mode');
  first.press('vibration');
  await first.play(0.5);
  const chosen = readDialogs(first);
  // Five settings with a word on the quality; and in the garage three choices, each with its old place and its texts.
  expect(chosen.filter((line) => !untouched.includes(line)).length).toBeGreaterThan(12);

  const next = await openPage('', { stored: { ...Object.fromEntries(first.store), tank_korvant_best: '1234' } });
  expect(next.text('record')).toBe('РЕКОРД: 1234');
  expect(readDialogs(next)).toEqual(chosen);
  const { ammo, loadout, quality, godMode } = first.game.state();
  expect(next.game.state()).toMatchObject({ ammo: { id: ammo.id }, loadout, quality, godMode });
  // As does a reload of the same address.
  expect(first.address.searchParams.get('skin')).toBe(loadout.skin);
});

test('in the battle the tank is what the garage has promised', async () => {
  const page = await openPage('?world=classic&mode=tasks&model=bunker&skin=turtle&ammo=lob&seed=7');
  const { hpMax, hp, ammo, specification } = page.game.state();
  expect([hp, specification.hp]).toEqual([hpMax, hpMax]);
  const promised = [
    `Корпус ${hpMax} ·`,
    `${specification.speed.toFixed(1)} м/с.`,
    `${ammo.name}:`,
    ammo.reload.toFixed(1),
  ];
  for (const words of promised) expect(page.text('garage-spec')).toContain(words);
});

test('a press beside a dialog closes it, and a double press on its cross reaches nothing behind', async () => {
  const page = await openPage('?world=classic', { game: false });
  const isOpen = () => page.element('settings-dialog').open;
  page.press('settings-open');
  page.press('#settings-dialog h2');
  expect(isOpen()).toBe(true);
  // The pointer is at 400, 200: on the sheet's own margin, and then on each side of it.
  const closes = [
    [250, 100],
    [450, 100],
    [50, 100],
    [250, 250],
    [250, -50],
  ].map(([left, top]) => {
    const sheet = { left, top, right: left! + 300, bottom: top! + 200 };
    page.element('settings-dialog').getBoundingClientRect = () => sheet;
    if (!isOpen()) page.press('settings-open');
    page.press('settings-dialog');
    return !isOpen();
  });
  expect(closes).toEqual([false, true, true, true, true]);
  page.press('settings-open');
  page.press('#settings-dialog .close');
  page.element('[data-world="wide"]').click({ detail: 2 });
  expect(page.ways).toEqual([]);
  page.element('[data-world="wide"]').click({ detail: 1 });
  expect(page.ways).toHaveLength(1);
});

test('the game can fill the whole screen, and a phone then lies on its side', async () => {
  const page = await openPage('?world=classic', { game: false });
  const asked: string[] = [];
  const requestFullscreen = async () => void asked.push('the whole screen');
  Object.assign(page.document.body.parentElement!, { requestFullscreen });
  Object.assign(screen, { orientation: { lock: async (way: string) => void asked.push(way) } });
  page.press('settings-open');
  page.press('fullscreen');
  await page.play(0.1);
  expect(asked).toEqual(['the whole screen', 'landscape']);
});
