import { expect, test } from 'vitest';
import { ammoCycle } from '../../src/catalogues/ammunition';
import { ARMOUR_BY_MODEL } from '../../src/catalogues/armour';
import { performanceProfileFor } from '../../src/catalogues/device-profiles';
import { applyEnemyPattern, enemySkinIds } from '../../src/catalogues/enemy-pattern';
import { EnemyTierTable } from '../../src/catalogues/enemy-tiers';
import type { PatternId } from '../../src/catalogues/ids';
import { QualityPresets, qualityIndex } from '../../src/catalogues/quality-levels';
import { RoundShapeTable } from '../../src/catalogues/round-skins';
import { roundSpec } from '../../src/catalogues/round-spec';
import { type PatternEntry, PatternTable, SkinTable } from '../../src/catalogues/skins';
import { TankClassTable } from '../../src/catalogues/tank-classes';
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
  const { velocity, reload, damage, pellets, radius } = roundSpec(ammo);
  expect(velocity).toBeGreaterThan(30);
  expect(velocity).toBeLessThan(130);
  expect(reload).toBeGreaterThan(1);
  expect(reload).toBeLessThan(7);
  if (ammo !== 'cluster') expect(damage * pellets).toBeGreaterThan(30);
  // A wider blast would reach the tank that fired it.
  expect(radius).toBeLessThan(25);
});

test('rounds keep what the garage promises of them', () => {
  for (const ammo of ammoCycle) {
    const { burn, fuse, mass } = roundSpec(ammo);
    const figures = [burn && `${burn} с`, fuse && `${fuse} с`.replace('.', ','), mass && `${mass} кг`];
    for (const figure of figures) if (figure) expect(RoundShapeTable[ammo].note).toContain(figure);
  }
});

/** Which figures of a table grow from row to row, and which shrink. */
function trends(rows: readonly object[]): Record<string, 'grows' | 'shrinks' | undefined> {
  const figures = Object.entries(rows[0]!).filter(([, value]) => typeof value === 'number');
  return Object.fromEntries(
    figures.map(([name]) => {
      const steps = rows
        .slice(1)
        .map((row, index) => Math.sign(Reflect.get(row, name) - Reflect.get(rows[index]!, name)));
      return [
        name,
        steps.every((step) => step > 0) ? 'grows' : steps.every((step) => step < 0) ? 'shrinks' : undefined,
      ];
    }),
  );
}

test('heavier tanks bear and deal more and move less, better graphics show more, and a phone is spared', () => {
  const [grows, shrinks] = ['grows', 'shrinks'] as const;
  expect(trends(Object.values(TankClassTable))).toMatchObject({
    ...{ hp: grows, mass: grows, damage: grows, width: grows, length: grows, turret: grows },
    ...{ speed: shrinks, spread: shrinks },
  });
  expect(trends(Object.values(ARMOUR_BY_MODEL))).toEqual({ front: grows, side: grows, rear: grows, roof: grows });
  for (const armour of Object.values(ARMOUR_BY_MODEL)) {
    expect(trends(Object.values(armour).map((thickness) => ({ thickness })))).toEqual({ thickness: shrinks });
  }
  const { finest, ...ranges } = trends(QualityPresets);
  expect([finest, ...new Set(Object.values(ranges))]).toEqual([shrinks, grows]);
  expect(trends([performanceProfileFor(true), performanceProfileFor(false)])).toMatchObject({
    ...{ nativeBodies: grows, nativeVisuals: grows, propBodies: grows, propRadius: grows },
    ...{ renderFps: grows, pixelRatio: grows, vehicleTerrainStep: shrinks },
  });
});

test.each(enemySkinIds)('a %s of any tier hurts from where it stands, and gives the player a chance', (skin) => {
  for (const tier of EnemyTierTable) {
    const { keep, sprd, rl, hp, R, dmg } = applyEnemyPattern(tier, skin);
    // m beside the target, where the blast still reaches.
    expect(keep * sprd).toBeLessThan(0.5 * R);
    const damagePerSecond = (2 * dmg) / (rl[0] + rl[1]);
    expect(damagePerSecond).toBeGreaterThan(6);
    expect(damagePerSecond).toBeLessThan(18);
    expect(hp / roundSpec('ap').damage).toBeLessThan(5);
  }
});

type Trait = 'speed' | 'turn' | 'spread' | 'reload' | 'hp' | 'mud';

test.each<[PatternId, { more?: Trait[]; less?: Trait[] }]>([
  ['zebra', { more: ['speed', 'spread'] }],
  ['giraffe', { less: ['speed', 'spread'] }],
  ['leopard', { more: ['speed'], less: ['spread'] }],
  ['turtle', { more: ['hp', 'mud'], less: ['speed'] }],
  ['parrot', { more: ['speed', 'turn', 'spread'], less: ['reload'] }],
  ['tiger', { more: ['speed', 'reload'], less: ['spread'] }],
  ['panda', { more: ['hp'], less: ['speed', 'spread'] }],
  ['bee', { more: ['turn', 'spread'], less: ['reload'] }],
  ['orca', { more: ['speed', 'reload'], less: ['spread'] }],
  ['salamander', { less: ['reload', 'hp'] }],
  ['chameleon', { more: ['mud'], less: ['spread'] }],
  ['flamingo', { more: ['speed', 'spread'], less: ['hp'] }],
])('a %s behaves as the garage promises', (skin, { more = [], less = [] }) => {
  const pattern: Readonly<PatternEntry> = PatternTable[skin];
  for (const trait of more) expect(pattern[trait], trait).toBeGreaterThan(1);
  for (const trait of less) expect(pattern[trait], trait).toBeLessThan(1);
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
