import { Body, Vec3 } from 'cannon-es';
import type { Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { BattleContext, EnemyTankEntity } from '../../../../src/engine/contracts/battle-context';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import { createArcadeContext } from '../../../../src/engine/runtime/state/arcade-context';

function setUp() {
  const hurt: string[] = [];
  const physics = { tank: new Body() };
  const run = { started: true, paused: false, ended: false };
  const told: unknown[] = [];
  const tell = (...news: unknown[]) => void told.push(news);
  const battle = {
    feed: { reward: tell, message: tell },
    run,
    physics,
    registry: { entities: [] as GameEntity[] },
    player: { damage: (amount: number, reason: string) => hurt.push(`${reason} ${amount}`) },
  } as unknown as BattleContext;
  const context = createArcadeContext({ battle, terrain: {}, banner: { show: tell }, railX: -92 } as never);
  const strike = (target: Body, damage = 40) =>
    context.impact({ target, damage, position: new Vec3(1, 2, 3), source: 'ПОЕЗД' });
  const stand = (kind: string, more: object = {}): Body => {
    const body = new Body();
    const blast = (centre: Vector3, radius: number, damage: number) =>
      hurt.push(`${kind} ${centre.x} ${radius} ${damage}`);
    context.register({ alive: true, kind, body, blast, ...more } as unknown as GameEntity);
    return body;
  };
  return { run, physics, hurt, strike, stand, context, told };
}

test('a train hurts the player, tanks and structures, and nothing once the run is over', () => {
  const { run, physics, hurt, strike, stand } = setUp();
  const enemy = {
    hp: 60,
    supp: 2,
    acq: 0.1,
    destroy: () => void Object.assign(enemy, { alive: false }),
  } as unknown as EnemyTankEntity;
  const tank = stand('enemy');
  tank.gameEntity = Object.assign(enemy, tank.gameEntity);
  expect([strike(physics.tank), strike(stand('house')), strike(stand('boulder')), strike(new Body())]).toEqual([
    false,
    false,
    false,
    false,
  ]);
  expect(hurt).toEqual(['ПОЕЗД 40', 'house 1 6 40']);
  expect([strike(tank), enemy.hp, enemy.supp, enemy.acq]).toEqual([false, 20, 3, 0.8]);
  expect(strike(tank)).toBe(true);
  run.ended = true;
  expect(strike(physics.tank)).toBe(false);
  expect(hurt).toHaveLength(2);
});

test("a submarine's hatch answers for the boat", () => {
  const { stand } = setUp();
  const sub = { kind: 'submarine' };
  expect(stand('launcher', { sub }).gameEntity).toBe(sub);
});

test('what a set piece tells and pays reaches the feed, and the banner knows its place in a chain', () => {
  const { context, told } = setUp();
  context.message('ПОЕЗД СОШЁЛ С РЕЛЬСОВ');
  context.reward(150, 'ОБВАЛ', 3);
  expect(told).toEqual([['ПОЕЗД СОШЁЛ С РЕЛЬСОВ'], [150, 'ОБВАЛ'], ['ОБВАЛ', 150, 3]]);
});
