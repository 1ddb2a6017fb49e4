import { expect, test } from 'vitest';
import { buildWorldUrl, cellOrbitUrl } from '../../src/store/page-address';
import { SafeStorage } from '../../src/store/safe-storage';
import { deriveStartConfig } from '../../src/store/start-selection';

const page = 'https://game.test/tank/';

function start(query: string, stored: Record<string, string> = {}) {
  const store = new SafeStorage(() => undefined);
  for (const [key, value] of Object.entries(stored)) store.setItem(key, value);
  const { config, address } = deriveStartConfig(new URL(page + query), store);
  return { ...config, query: address.search };
}

const done = { tank_first_minute: 'done' };

test.each([
  [
    'a first visit',
    '',
    {},
    {
      mode: 'operations',
      world: 'classic',
      operation: 'launch',
      firstMinute: true,
      godMode: false,
      quality: 2,
      query: '?world=classic&mode=operations&intro=1',
    },
  ],
  ['an empty mode', '?mode=', {}, { mode: 'campaign', world: 'wide', firstMinute: false, query: '?mode=' }],
  ['a return', '', { ...done, tank_world: 'classic' }, { mode: 'campaign', world: 'classic', firstMinute: false }],
  ['the stored globe', '', { tank_world: 'arcade-globe' }, { mode: 'sandbox', world: 'arcade-globe' }],
  [
    'an operation on the globe',
    '?world=arcade-globe&mode=operations&operation=descent',
    {},
    { mode: 'sandbox', operation: undefined, query: '?world=arcade-globe&mode=sandbox' },
  ],
  ['an operation', '?mode=operations&operation=coop', done, { mode: 'operations', operation: 'coop', world: 'wide' }],
  ['unknown ids', '?world=moon&ammo=he&mode=x', { tank_ammo: 'lob' }, { world: 'wide', ammo: 'ap', mode: 'campaign' }],
  ['the stored loadout', '?skin=', { tank_model: 'bunker', tank_skin: 'bee' }, { model: 'bunker', skin: 'bee' }],
  ['the stored settings', '', { tank_god_mode: '1', tank_quality: '0' }, { godMode: true, quality: 0 }],
  ['a tutorial elsewhere', '?intro=1&mode=campaign&world=classic', {}, { firstMinute: false }],
  ['the tutorial again', '?intro=1&mode=operations&world=classic', done, { firstMinute: true }],
])('%s', (_, query, stored, expected) => {
  expect(start(query, stored)).toMatchObject(expected);
});

test('an address for another map keeps what still holds there', () => {
  const from = `${page}?seed=42&operation=descent&intro=1`;
  const tutorial = { mode: 'operations', firstMinute: true } as const;
  expect(buildWorldUrl(from, 'arcade-globe', tutorial).search).toBe('?seed=42&world=arcade-globe&mode=sandbox');
  expect(buildWorldUrl(from, 'classic', tutorial).searchParams.get('intro')).toBe('1');
  expect(buildWorldUrl(from, 'wide', tutorial).search).toBe('?seed=42&operation=descent&world=wide&mode=operations');
  expect(cellOrbitUrl(from).searchParams.get('operation')).toBe('cell-orbit');
  expect(() => buildWorldUrl(from, 'toString')).toThrow('Unknown map selection: toString');
});
