import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { type OpenedPage, openPage } from '../play/opened-page/opened-page';
import { compareReadings, whatIsRead } from '../play/opened-page/what-is-read';

const WORLDS = {
  'the cell world': '?mode=operations&operation=cell-stranger&world=classic&seed=7',
  'the cell planet': '?mode=operations&operation=cell-orbit&world=classic&seed=7',
  'the globe': '?world=arcade-globe&seed=42',
};

/** What comes of it for the camera within a second: how far it goes round the planet, rad, and how far off, m. */
async function moveCamera(page: OpenedPage, act: () => void): Promise<{ round: number; away: number }> {
  const eye = () => new Vector3(...page.tank.camera().position);
  const before = eye();
  act();
  await page.play(1);
  const after = eye();
  return { round: after.angleTo(before), away: after.length() - before.length() };
}

/** From orbit the mouse turns the planet as long as it is pressed, and its wheel brings it nearer. */
async function expectOrbit(page: OpenedPage): Promise<void> {
  page.key('KeyM');
  await page.play(1);
  const turn = () => moveCamera(page, () => page.happen('mousemove', { movementX: 150, movementY: 0 }));
  const turns = [await turn()];
  for (const type of ['mousedown', 'mouseup']) {
    page.send('c', type, { button: 0 });
    turns.push(await turn());
  }
  expect(turns.map(({ round }) => round > 0.2)).toEqual([false, true, false]);
  const { away } = await moveCamera(page, () => page.send('c', 'wheel', { deltaY: -100 }));
  expect(away).toBeLessThan(-20);
  // Who is up there as the run ends still gets down.
  page.tank.finish();
  const isUp = () => [...page.document.body.classes].some((name) => name.endsWith('-atlas'));
  const wasUp = isUp();
  page.key('KeyM');
  expect([wasUp, isUp()]).toEqual([true, false]);
}

test('the page tells which world the player is in, and shows a planet from orbit', async () => {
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
    if (name !== 'the cell world') await expectOrbit(page);
  }
  await expect(compareReadings(readings)).toMatchFileSnapshot('../pictures/page/worlds.txt');
});
