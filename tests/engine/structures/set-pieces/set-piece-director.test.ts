import { Body, Box, Sphere, Vec3 } from 'cannon-es';
import { expect, test } from 'vitest';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import { mischiefYard, riverLand } from './mischief-yard';

/** A heavy box that stands on the ground and belongs to an entity of that kind. */
function stand(yard: ReturnType<typeof mischiefYard>, kind: string, x: number): Body {
  const body = new Body({ mass: 5500, position: new Vec3(x, 6, 0) });
  body.addShape(new Box(new Vec3(2, 1, 3)));
  const entity = {
    ...{ kind, alive: true, hp: 100, supp: 0, acq: 0 },
    blast(centre: Vec3, radius: number, damage: number) {
      entity.hp -= damage * Math.max(0, 1 - body.position.distanceTo(centre) / radius);
    },
    destroy() {
      entity.alive = false;
    },
  };
  body.gameEntity = entity as unknown as GameEntity;
  yard.physics.world.addBody(body);
  return body;
}

function drop(yard: ReturnType<typeof mischiefYard>, x: number, height: number, mass = 3000): Body {
  const boulder = new Body({ mass, position: new Vec3(x, 8 + height, 0) });
  boulder.addShape(new Sphere(1));
  yard.physics.world.addBody(boulder);
  yard.physics.boulders.add(boulder);
  return boulder;
}

test('rewards in quick succession pay more, up to the third', () => {
  const { arcade, rewards, step } = mischiefYard({ enabled: false });
  for (const pause of [0, 2, 2, 2, 9]) {
    step(pause);
    arcade.reward('ШАЛОСТЬ', 100);
  }
  expect(rewards.map(([, points, chain]) => [points, chain])).toEqual([
    [100, 1],
    [125, 2],
    [150, 3],
    [150, 3],
    [100, 1],
  ]);
  expect(arcade.counters.maxCombo).toBe(3);
});

test('a falling boulder hits by its energy, and then its weight crushes the tank under it', () => {
  const yard = mischiefYard({ enabled: false });
  const tank = stand(yard, 'enemy', 0);
  stand(yard, 'house', 20);
  drop(yard, 0, 5, 20000);
  drop(yard, 20, 0.2);
  yard.step(1.5);
  const [blow, ...load] = yard.impacts;
  // 4.3 t of common mass at 10 m/s.
  expect([blow?.target === tank, blow?.source]).toEqual([true, 'БУЛЫЖНИК']);
  expect(blow?.damage).toBeGreaterThan(100);
  expect(blow?.damage).toBeLessThan(150);
  expect(yard.rewards).toEqual([['ПРИРОДА ДОБИЛА', 150, 1]]);
  // Three times its own weight takes the most that a load can take.
  expect(load.length).toBeGreaterThan(10);
  expect(load.every(({ target, source }) => target === tank && source === 'КАМНЕПАД')).toBe(true);
  expect(Math.max(...load.map(({ damage }) => damage))).toBeLessThan(45 / 60 + 1e-9);
  expect(yard.arcade.state().impacts.at(-1)).toMatchObject({ target: 'enemy', source: 'КАМНЕПАД' });
});

test('a boulder harms whatever it falls on, as far as it reaches', () => {
  const yard = mischiefYard({ enabled: false });
  const [house, shed] = [0, 12].map((x) => stand(yard, 'house', x).gameEntity!);
  drop(yard, 0, 5);
  yard.step(1.5);
  expect(house!.hp).toBeLessThan(65);
  expect(shed!.hp).toBe(100);
});

test('a tank bears a boulder far lighter than itself', () => {
  const yard = mischiefYard({ enabled: false });
  stand(yard, 'enemy', 0);
  drop(yard, 0, -0.4, 500);
  yard.step(1);
  expect(yard.impacts.reduce((sum, { damage }) => sum + damage, 0)).toBeLessThan(1);
  // It may be felt while it settles, not while it lies.
  yard.impacts.length = 0;
  yard.step(2);
  expect(yard.impacts).toEqual([]);
});

test('whoever runs into a resting boulder has only himself to blame', () => {
  const yard = mischiefYard({ enabled: false });
  drop(yard, 12, -2, 20000);
  yard.step(1);
  const tank = stand(yard, 'enemy', 0);
  tank.velocity.set(14, 0, 0);
  yard.step(1.5);
  expect(tank.position.x).toBeLessThan(10.5);
  expect(yard.impacts).toEqual([]);
});

test('a submarine comes with two waves of a campaign', () => {
  const waves = [1, 3, 4, 5, 7, 8].filter((wave) => {
    const { arcade } = mischiefYard({ ground: riverLand(8) });
    arcade.wave(wave);
    return arcade.sub !== null;
  });
  expect(waves).toEqual([4, 7]);
});

test('the event panel speaks of the train only while the train is in focus', () => {
  const { arcade } = mischiefYard();
  expect(arcade.hud()).toBeNull();
  arcade.focus = 'train';
  expect(arcade.hud()).toMatchObject({ title: 'ПОЕЗД: БЕЙ СЦЕПКИ', tone: 'normal' });
  for (const car of arcade.train?.cars ?? []) car.destroy();
  expect(arcade.hud()).toMatchObject({ title: 'СОСТАВ РАЗОБРАН', position: arcade.train?.cars[0]?.pos });
  arcade.announce('ВНИМАНИЕ', 'Слушай.', 'danger');
  expect(arcade.hud()).toMatchObject({ title: 'ВНИМАНИЕ', tone: 'danger' });
  arcade.focus = 'airraid';
  arcade.time += 6;
  expect(arcade.hud()).toBeNull();
});
