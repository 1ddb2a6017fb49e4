import { expect, test } from 'vitest';
import { ammoCycle } from '../../src/catalogues/ammunition';
import { applyEnemyPattern, enemySkinIds } from '../../src/catalogues/enemy-pattern';
import { qualityIndex } from '../../src/catalogues/quality-levels';
import { roundSpec } from '../../src/catalogues/round-spec';
import { SkinTable } from '../../src/catalogues/skins';
import { tankSpec } from '../../src/catalogues/tank-spec';

test.each([
  ['worker', 'navy', { hp: 100, speed: 15.5, reload: 1, turn: 1, spread: 1, mud: 1, fire: 1 }],
  ['worker', 'zebra', { speed: 15.5 * 1.25 }],
  ['worker', 'parrot', { turn: 1.2, spread: 1.5, reload: 0.8 }],
  ['worker', 'turtle', { hp: 125, speed: 15.5 * 0.72, turn: 0.75, mud: 1.9 }],
  ['worker', 'salamander', { fire: 0.6 }],
  ['scout', 'leopard', { hp: 67 }],
  ['bunker', 'turtle', { hp: 238 }],
  ['bunker', 'panda', { hp: 218 }],
  ['toString', 'constructor', { name: 'Работяга', hp: 100 }],
])("the player's tank: %s in %s", (model, skin, expected) => {
  expect(tankSpec(model, skin)).toMatchObject(expected);
});

test('a round takes its share from charge, class and skin', () => {
  expect(roundSpec('moon')).toMatchObject({ id: 'ap', velocity: 64, damage: 62, reload: 1.15, impactScale: 1 });
  const heavy = roundSpec('ap', 'bunker', 1, 'parrot');
  expect(heavy.velocity).toBe(76);
  expect(heavy.damage).toBeCloseTo(111.6);
  expect(heavy.reload).toBeCloseTo(1.84 * 0.8);
  expect(heavy.impactScale).toBe(1.8);
});

test.each(ammoCycle)('%s can be fought with', (ammo) => {
  const { velocity, reload, damage, pellets } = roundSpec(ammo);
  expect(velocity).toBeGreaterThan(30);
  expect(velocity).toBeLessThan(130);
  expect(reload).toBeGreaterThan(1);
  expect(reload).toBeLessThan(7);
  if (ammo !== 'cluster') expect(damage * pellets).toBeGreaterThan(30);
});

test('enemies take a pattern unclamped, within the longest distance to keep', () => {
  const tier = { n: 'ЛЁГКИЙ', hp: 30, sp: 10, turn: 1, sprd: 1, keep: 92, rl: [2, 4] as [number, number], tint: 7 };
  expect(applyEnemyPattern(tier, 'zebra')).toMatchObject({ n: 'Зебра · ЛЁГКИЙ', sp: 13.5, sprd: 1.35, tint: 7 });
  expect(applyEnemyPattern(tier, 'giraffe')).toMatchObject({ keep: 138, rl: [2.4, 4.8] });
  expect(applyEnemyPattern({ ...tier, keep: 130 }, 'giraffe').keep).toBe(180);
  expect(enemySkinIds).toEqual(Object.keys(SkinTable).slice(7));
});

test('only a whole level within the list is a quality level', () => {
  expect(['1', 0, '3', '-1', '1.5', '', ' ', undefined].map((value) => qualityIndex(value))).toEqual([
    1, 0, 2, 2, 2, 2, 2, 2,
  ]);
  expect(qualityIndex(undefined, 0)).toBe(0);
});
