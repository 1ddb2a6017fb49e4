import { expect, test } from 'vitest';
import { type DeviceStore, SafeStorage } from '../../src/store/safe-storage';

function deviceStore(entries: Record<string, string> = {}): DeviceStore & { isFull: boolean } {
  const values = new Map(Object.entries(entries));
  return {
    isFull: false,
    getItem: (key) => values.get(key) ?? null,
    setItem(key, value) {
      if (this.isFull) throw new Error('full');
      values.set(key, value);
    },
  };
}

test('a full device keeps the old value, the page keeps the new one', () => {
  const device = deviceStore({ tank_vibration: '1' });
  const store = new SafeStorage(() => device);
  device.isFull = true;
  store.setItem('tank_vibration', 0);
  expect(store.getItem('tank_vibration')).toBe('0');
  device.isFull = false;
  store.setItem('tank_vibration', 2);
  expect(new SafeStorage(() => device).getItem('tank_vibration')).toBe('2');
});

test('a forbidden device store leaves the memory of the page', () => {
  const store = new SafeStorage(() => {
    throw new Error('forbidden');
  });
  expect(store.getItem('tank_vol')).toBeUndefined();
  store.write('tank_runs', [{ score: 5 }]);
  expect(store.read('tank_runs', [])).toEqual([{ score: 5 }]);
});

test.each([
  ['{}', [], []],
  ['null', [], []],
  ['[1', [], []],
  ['0', 5, 0],
  ['null', 5, 5],
])('reads %s with the fallback %j as %j', (text, fallback, expected) => {
  const device = deviceStore({ tank_key: text });
  expect(new SafeStorage(() => device).read<unknown>('tank_key', fallback)).toEqual(expected);
});
