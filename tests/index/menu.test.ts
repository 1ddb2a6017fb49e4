import { expect, test } from 'vitest';
import { openPage } from '../play/opened-page/opened-page';
import { compareReadings, isSeen, whatIsRead } from '../play/opened-page/what-is-read';

const VISITS = [
  '',
  '?world=classic&mode=campaign',
  '?world=wide&mode=contracts',
  '?world=wide&mode=tasks',
  '?world=wide&mode=operations&operation=descent',
  '?world=wide&mode=operations&operation=cell-orbit',
  '?world=arcade-globe',
];

test('before the game has loaded, the menu says what each visit is about, and leads on', async () => {
  const menus = new Map<string, string[]>();
  for (const visit of VISITS) {
    const page = await openPage(visit, { game: false });
    // After Back the browser shows the choice that has led away.
    const list = page.element('operation-select');
    const { value } = list;
    list.value = 'coop';
    page.happen('pageshow');
    expect(list.value).toBe(value);
    const lines = whatIsRead(page.element('.operation-card'));
    if (isSeen(page.element('operation-choice'))) page.choose('operation-select', 'fishing');
    for (const button of ['route-entry', 'new-map']) if (isSeen(page.element(button))) page.press(button);
    const ways = page.ways.map((way) => `→ ${way.replace(/seed=\d+/, 'seed=…')}`);
    menus.set(page.address.search, [...lines, ...ways]);
  }
  await expect(compareReadings(menus)).toMatchFileSnapshot('../pictures/page/menus.txt');
});
