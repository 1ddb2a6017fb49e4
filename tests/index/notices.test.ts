import { expect, test, vi } from 'vitest';
import { openPage } from '../play/opened-page/opened-page';
import { Story } from '../play/opened-page/story';
import { isSeen } from '../play/opened-page/what-is-read';

test('what the page tells of the device, and what comes of it', async () => {
  const page = await openPage('?world=wide&mode=sandbox&seed=3');
  const story = new Story(page);
  let offers = 0;
  const offer = { prompt: async () => offers++, userChoice: Promise.resolve() };
  await story.tell('the browser offers to install the game', () => page.happen('beforeinstallprompt', offer));
  await story.tell('the player takes the offer', () => page.press('install'));
  expect(offers).toBe(1);
  // Who installs it from the menu of his browser is asked no more.
  for (const news of ['beforeinstallprompt', 'appinstalled']) page.happen(news, offer);
  expect(isSeen(page.element('install'))).toBe(false);

  // A word that comes again stays as long as at first.
  for (const seconds of [2, 2]) {
    page.press('copy-map');
    await page.play(seconds);
  }
  expect(isSeen(page.element('toast'))).toBe(true);
  await page.play(1);

  const isSlow = () => page.happen('korvant:device-slow');
  await story.tell('THE BATTLE BEGINS', () => page.press('startBtn'), 1);
  await story.tell('the device is slow', isSlow);
  await story.tell('the small map', () => page.press('device-classic'));
  await story.tell('no, thanks', () => page.press('device-dismiss'));
  await story.tell('the device is still slow', isSlow);

  const lost = '<i id="world-scripts" hidden>{"cell-world":["lost.js"]}</i>';
  page.document.body.append(...page.document.build(lost));
  await story.tell('one of the files of a world is lost on its way', () => void page.tank.enterCellWorld(), 1);

  const back = () => page.window.KorvantApp.back();
  await story.tell('back, on a phone', () => expect(back()).toBe(true));
  await story.tell('the settings', () => page.press('settings-open'));
  // What was opened last is closed first.
  page.press('diagnostics-open');
  expect([back(), page.element('diagnostics-dialog').open]).toEqual([true, false]);
  await story.tell('back', () => expect(back()).toBe(true));
  expect(back()).toBe(false);

  page.press('startBtn');
  // The renderer tells of it, too.
  vi.spyOn(console, 'log').mockImplementationOnce(() => {});
  await story.tell('the picture is lost', () => page.send('c', 'webglcontextlost'));
  page.key('KeyB');
  expect(page.store.has('tank_ammo')).toBe(false);
  await expect(`${story}`).toMatchFileSnapshot('../pictures/page/notices.txt');
});

test('without a network the player is told why there is no game', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const page = await openPage('?world=classic', { isOffline: true });
  log.mockRestore();
  expect(page.text('error-message')).toMatch(/^Не удалось загрузить корвант\. .*Проверь подключение к сети/);
});

test('an iPhone is told how to install the game', async () => {
  const page = await openPage('?world=classic', { touch: true, userAgent: 'iPhone', screenWidth: 320, game: false });
  // So small a one shows the whole page a little smaller.
  expect(page.document.querySelectorAll('meta[name="viewport"]')[0]!.content).toMatch(/scale=0\.88/);
  const story = new Story(page);
  await story.tell('the button', () => page.press('install'));
  await story.tell('is clear', () => page.press('#install-dialog .primary'));
  page.press('install');
  page.element('install-dialog').getBoundingClientRect = () => ({ left: 450, top: 100, right: 750, bottom: 300 });
  await story.tell('a press beside it', () => page.press('install-dialog'));
  await expect(`${story}`).toMatchFileSnapshot('../pictures/page/iphone.txt');
});
