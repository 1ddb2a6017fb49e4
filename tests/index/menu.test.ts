import { expect, test } from 'vitest';
import { openPage } from '../play/opened-page/opened-page';
import { compareReadings, whatIsRead } from '../play/opened-page/what-is-read';

const VISITS = [
  '',
  '?world=classic&mode=campaign',
  '?world=wide&mode=contracts',
  '?world=wide&mode=tasks',
  '?world=wide&mode=operations&operation=descent',
  '?world=wide&mode=operations&operation=cell-orbit',
  '?world=arcade-globe',
];

test('before the game has loaded, the menu says what each visit is about', async () => {
  const menus = new Map<string, string[]>();
  for (const visit of VISITS) {
    const page = await openPage(visit, { game: false });
    // After Back the browser shows the choice that has led away.
    const list = page.element('operation-select');
    const { value } = list;
    list.value = 'coop';
    page.happen('pageshow');
    expect(list.value).toBe(value);
    menus.set(page.address.search, whatIsRead(page.element('.operation-card')));
  }
  await expect(compareReadings(menus)).toMatchFileSnapshot('../pictures/page/menus.txt');
});
