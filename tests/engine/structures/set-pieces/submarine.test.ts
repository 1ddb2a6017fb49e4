import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { Submarine } from '../../../../src/engine/structures/set-pieces/submarine/submarine';
import { mischiefYard, riverLand } from './mischief-yard';

function river(depth = 8) {
  const yard = mischiefYard({ ground: riverLand(depth) });
  const { arcade } = yard;
  yard.player.set(0, 5, 20);
  expect(arcade.spawnSubmarine()).toBe(true);
  const sub = arcade.sub as Submarine;
  const until = (isReached: () => boolean, seconds = 40): number => {
    let time = 0;
    while (!isReached() && time < seconds) {
      yard.step(1 / 60);
      time += 1 / 60;
    }
    expect(isReached()).toBe(true);
    return time;
  };
  return { ...yard, sub, until };
}

test('it comes up, counts down and fires at the place where the player stood', () => {
  const { arcade, sub, player, seen, until, step } = river();
  expect(arcade.spawnSubmarine()).toBe(false);
  expect(arcade.hud()).toMatchObject({ title: 'АТОМОХОД ВСПЛЫВАЕТ', tone: 'boss', hp: 1, launcher: 1 });
  until(() => sub.timer.phase === 'armed', 5);
  expect(seen.particles.some((drop, index) => drop.distanceTo(sub.pos) < 10 && seen.drifts[index]!.y > 2)).toBe(true);
  expect(arcade.hud()).toMatchObject({ title: 'РАЗБЕЙ КРАСНЫЙ ЛЮК', hint: 'До запуска 18 с' });
  step(1);
  // The lid takes its time.
  expect(sub.hatch.rotation.x).toBeCloseTo(-0.2, 1);
  step(5);
  expect(Math.abs(sub.pos.y)).toBeLessThan(0.3);
  expect(sub.g.rotation.x).toBeCloseTo(0, 1);
  // The lid stands up from its hinge at one end.
  sub.g.updateWorldMatrix(true, true);
  expect(sub.hatch.localToWorld(new Vector3(0, 0, 3)).y - sub.hatch.localToWorld(new Vector3()).y).toBeGreaterThan(1);
  until(() => arcade.torpedoes.length === 1, 13);

  player.x = -60;
  const [torpedo] = arcade.torpedoes;
  until(() => torpedo?.fuse !== null, 3);
  expect(torpedo?.pos.z).toBeLessThan(48);
  const wake = seen.particles.at(-1)!;
  expect(wake.z - torpedo!.pos.z).toBeGreaterThan(1);
  step(1);
  expect(torpedo!.pos.distanceTo(torpedo!.body!.position as never)).toBeLessThan(0.01);
  expect(torpedo!.pos.y).toBeGreaterThan(3);
  expect(arcade.hud()?.title).toBe('ЗАРЯД НА БЕРЕГУ');
  expect(until(() => !arcade.pending)).toBeCloseTo(1.5, 1);
  expect([arcade.counters.launches, arcade.counters.detonations, arcade.state().waves]).toEqual([1, 1, 1]);
  // The boat goes down after its shot, but nobody claims that it was stopped.
  expect(arcade.hud()?.title).toBe('ДАЧНЫЙ АТОМ');
  until(() => sub.disposed);
  expect(arcade.wrecks).toEqual([]);
  expect(arcade.spawnSubmarine()).toBe(true);
});

test('it never comes up under something that floats in the river', () => {
  const { arcade, physics, player } = mischiefYard({ ground: riverLand(8) });
  player.set(0, 5, 20);
  const ice = physics.compound({ x: 0, y: 0, z: 60 }, { x: 0, y: 0, z: 0, w: 1 });
  physics.block(ice, { x: 20, y: 10, z: 20 }, { x: 0, y: 0, z: 0 });
  expect(arcade.spawnSubmarine()).toBe(true);
  expect(Math.abs(arcade.sub?.pos.x ?? 0)).toBeGreaterThan(17);
  // Nor under the tracks of a tank that wades there.
  const ford = mischiefYard({ ground: riverLand(8) });
  ford.player.set(0, 0, 60);
  ford.arcade.spawnSubmarine();
  expect(Math.abs(ford.arcade.sub!.pos.x)).toBeGreaterThan(20);
  // Nor under the railway bridge.
  const west = mischiefYard({ ground: riverLand(8) });
  west.player.set(-92, 5, 20);
  west.arcade.spawnSubmarine();
  expect(Math.abs(west.arcade.sub!.pos.x + 92)).toBeGreaterThan(12);
});

test.each([0.2, 3])('without its hatch it gives up and sinks (%s s)', (seconds) => {
  const { arcade, sub, scene, physics, rewards, until, step } = river();
  step(seconds);
  sub.launcher.blast(sub.launcher.pos, 6, 70);
  // The call to break the hatch would otherwise stand for two seconds more.
  expect(arcade.hud()?.title).toBe('ЛЮК ЗАКОЛОЧЕН');
  expect([arcade.pending, arcade.counters.disarmed]).toEqual([false, 1]);
  expect(rewards).toEqual([['ЛЮК ЗАКОЛОЧЕН', 650, 1]]);
  expect(arcade.pointOf()).toBe(sub.pos);
  expect(until(() => sub.disposed)).toBeGreaterThan(6);
  expect(physics.world.bodies).not.toContain(sub.body);
  expect(scene.children).not.toContain(sub.g);
  expect(arcade.counters.launches).toBe(0);
});

test('holes let water in: two full compartments sink it', () => {
  const { arcade, sub, rewards, until, step } = river();
  step(3);
  // A tube without gaps, and nothing stands out of it amidships.
  for (let turn = 0; turn < 2 * Math.PI; turn += 0.3) {
    const from = new Vector3(9 * Math.cos(turn), 9 * Math.sin(turn), 1);
    const { point } = sub.segmentContact(sub.g.localToWorld(from), sub.g.localToWorld(new Vector3(0, 0, 1)))!;
    const { x, y } = sub.g.worldToLocal(point.clone());
    expect(Math.hypot(x, y)).toBeCloseTo(1.75, 0);
  }
  const { hp } = sub;
  sub.blast(sub.pos.clone().setY(sub.pos.y + 9), 18, 20);
  expect(sub.hp).toBeCloseTo(hp - 10);
  const [first, second] = sub.compartments;
  for (const id of first?.skin.slice(0, 6) ?? []) sub.release(id);
  step(2);
  expect(sub.alive).toBe(true);
  if (second) sub.release(second.frame);
  sub.settle();
  expect(sub.state().compartments.map(({ holes }) => holes)).toEqual([6, 8, 0, 0, 0]);
  expect(until(() => !sub.alive, 1)).toBeLessThan(0.6);
  expect(rewards).toEqual([['ФЛОТ ЗАКОНЧИЛСЯ', 1100, 1]]);
  expect([arcade.counters.submarines, arcade.pending, sub.launcher.destroy()]).toEqual([1, false, false]);
});

test('where the river is too shallow to sink in, three wrecks stay', () => {
  const { arcade, scene, until, step } = river(3);
  const first = arcade.sub!;
  for (let boat = 0; boat < 4; boat++) {
    const { sub } = arcade;
    sub?.destroy();
    until(() => sub?.disposed === true);
    expect(arcade.spawnSubmarine()).toBe(true);
  }
  expect(arcade.wrecks).toHaveLength(3);
  expect(scene.children).not.toContain(first.g);
  const [wreck] = arcade.wrecks as Submarine[];
  wreck!.body.velocity.x = 4;
  step(2);
  expect(wreck!.g.position.distanceTo(wreck!.body.position as never), 'they drift').toBeLessThan(0.1);
});

test('a torpedo can be shot in the water and on the shore', () => {
  const { arcade, sub, rewards, until, physics, step } = river();
  sub.timer.remaining = 1;
  until(() => arcade.torpedoes.length === 1);
  const [torpedo] = arcade.torpedoes;
  if (!torpedo) throw new Error('no torpedo');
  const over = torpedo.pos.clone().setY(4);
  const under = torpedo.pos.clone().setY(-4);
  expect(torpedo.segmentContact(over, under)?.point.y).toBeCloseTo(torpedo.pos.y + 0.7);
  expect(torpedo.segmentContact(over, over.clone().setX(over.x + 9))).toBeUndefined();
  until(() => torpedo.fuse !== null);
  expect(physics.world.bodies).toContain(torpedo.body);
  torpedo.blast(torpedo.pos, 5, 18);
  expect(rewards.at(-1)?.[0]).toBe('АТОМ ОТМЕНЯЕТСЯ');
  step(0.1);
  expect(arcade.hud(), 'nobody is told to shoot at it any more').toBeNull();
  expect([arcade.counters.interceptions, arcade.counters.detonations]).toEqual([1, 0]);
  expect(physics.world.bodies).not.toContain(torpedo.body);
});
