import { expect, test } from 'vitest';
import { openPage } from '../play/opened-page/opened-page';
import { compareReadings, whatIsRead } from '../play/opened-page/what-is-read';

const WORLDS = {
  'the cell world': '?mode=operations&operation=cell-stranger&world=classic&seed=7',
  'the cell planet': '?mode=operations&operation=cell-orbit&world=classic&seed=7',
  'the globe': '?world=arcade-globe&seed=42',
};

test('the page tells which world the player is in', async () => {
  const readings = new Map<string, string[]>();
  for (const [name, address] of Object.entries(WORLDS)) {
    const page = await openPage(address);
    const inMenu = page.text('loadout-note');
    page.press('startBtn');
    while (page.game.state().worldLayer.active === 'loading') await page.play(0.05);
    await page.play(0.5);
    // Whether messages from before are still there depends on how long the world took to load.
    for (const message of page.document.body.querySelectorAll('#feed > div').slice(0, -1)) message.remove();
    const lines = whatIsRead(page.document.body).map((line) => line.replace(/\d+/g, '…'));
    readings.set(name, [inMenu, ...lines]);
  }
  await expect(compareReadings(readings)).toMatchFileSnapshot('../pictures/page/worlds.txt');
});
