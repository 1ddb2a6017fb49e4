import { expect, test } from 'vitest';
import { openPage } from '../play/opened-page/opened-page';
import { compareReadings, whatIsRead } from '../play/opened-page/what-is-read';

const ENDS = [
  ['campaign', 'lost'],
  ['sandbox', 'won'],
  ['tasks', 'won'],
  ['tasks', 'lost'],
  ['contracts', 'won'],
  ['operations&operation=launch&intro=1', 'won'],
  ['operations&operation=descent', 'lost'],
] as const;

test('each kind of run tells what it is about, and its end what has come of it and where it goes on', async () => {
  const battles = new Map<string, string[]>();
  const results = new Map<string, string[]>();
  for (const [mode, end] of ENDS) {
    const page = await openPage(`?world=classic&mode=${mode}&seed=7`);
    page.press('startBtn');
    await page.play(1);
    // Whoever wants to know more opens it.
    for (const more of page.document.querySelectorAll('#hud details')) more.setAttribute('open', '');
    battles.set(mode, whatIsRead(page.document.body));
    if (end === 'won') page.tank.finish();
    else page.tank.damagePlayer();
    page.tank.advanceSim(5);
    // Whoever still fires then does not press the result away.
    page.press('startBtn');
    expect([page.game.state().ended, page.ways]).toEqual([true, []]);
    await page.play(1);
    page.press('runs-open');
    const told = ['ovmsg', '.departure', 'run-list'].flatMap((part) => whatIsRead(page.element(part)));
    page.press('#runs-dialog .close');
    page.element('.operation-card .primary').focus();
    page.key('Enter');
    results.set(`${mode}, ${end}`, [...told, `Enter → ${page.ways.map((way) => way.replace(/&seed.*/, ''))}`]);
  }
  await expect(compareReadings(battles)).toMatchFileSnapshot('../pictures/page/battles.txt');
  await expect(compareReadings(results)).toMatchFileSnapshot('../pictures/page/results.txt');
});
