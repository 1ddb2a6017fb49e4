import { expect, test } from 'vitest';
import type { PlayMode } from '../../src/catalogues/ids';
import { MapNavigation } from '../../src/index/map-navigation';
import type { PageShell } from '../../src/index/page-shell';
import { SafeStorage } from '../../src/store/safe-storage';
import { deriveStartConfig } from '../../src/store/start-selection';

/** A page at an address, which remembers where it was sent. */
function page(query: string) {
  const store = new SafeStorage(() => undefined);
  const address = new URL(`https://game.test/${query}`);
  const sent: string[] = [];
  const said: string[] = [];
  const shell: PageShell = {
    config: deriveStartConfig(address, store).config,
    store,
    getGame: () => undefined,
    notify: (text) => void said.push(text),
    address: () => address,
    navigate: ({ searchParams }) => void sent.push(searchParams.toString()),
  };
  return { store, sent, said, navigation: new MapNavigation(shell) };
}

test.each(['', '0', '12a', '4294967296', '00000000001', '-5'])('"%s" is no map code', (code) => {
  const { navigation, sent, said } = page('?world=wide');
  navigation.applyMapSeed(code);
  expect([sent, said]).toEqual([[], ['Код карты — число от 1 до 4294967295']]);
});

test.each<[string, string, PlayMode | undefined, string]>([
  ['?world=wide&skin=navy', '0042', undefined, 'world=wide&skin=navy&mode=campaign&seed=42'],
  [
    '?world=classic&mode=operations&intro=1',
    '4294967295',
    undefined,
    'world=classic&mode=operations&intro=1&seed=4294967295',
  ],
  ['?world=classic', '7', 'tasks', 'world=classic&mode=tasks&seed=7'],
])('from %s, map code %s in mode %s', (from, code, mode, to) => {
  const { navigation, sent } = page(from);
  navigation.applyMapSeed(code, mode);
  expect(sent).toEqual([to]);
});

test('other worlds are other addresses, remembered for the next visit', () => {
  const { navigation, sent, store } = page('?world=wide&mode=operations&operation=coop&intro=1');
  navigation.goToWorld('arcade-globe');
  expect([sent.pop(), store.getItem('tank_world')]).toEqual(['world=arcade-globe&mode=sandbox', 'arcade-globe']);
  navigation.openCellOrbit();
  expect([sent.pop(), store.getItem('tank_world')]).toEqual([
    'world=wide&mode=operations&operation=cell-orbit',
    'wide',
  ]);
  navigation.openDescent();
  expect(sent.pop()).toBe('world=wide&mode=operations&operation=descent');
  navigation.openNextOperation('descent');
  expect(sent.pop()).toMatch(/^world=wide&mode=operations&operation=descent&seed=[1-9]\d*$/);
});
