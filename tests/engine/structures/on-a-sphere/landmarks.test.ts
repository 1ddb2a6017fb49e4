import { expect, test } from 'vitest';
import { Cableway } from '../../../../src/engine/flat-world/sites/cableway';
import { ClimateShip } from '../../../../src/engine/flat-world/sites/climate-ship';
import { buildPocketSpaceport } from '../../../../src/engine/flat-world/sites/pocket-spaceport';
import { buildChainTree } from '../../../../src/engine/structures/buildings/chain-tree';
import { buildFuelTank } from '../../../../src/engine/structures/buildings/fuel-tank';
import { buildFumarole } from '../../../../src/engine/structures/frontier/frontier-outposts';
import { buildSpaceport } from '../../../../src/engine/structures/frontier/spaceport-builder';
import { heightAt, onGround, PLAIN, planet, toLocal } from './planet';

const MIDDLE = { x: 0, y: PLAIN, z: 0 };

test('a cruiser floats level, fires past its own hull, and sinks when it is holed', () => {
  const { context, player, step, uprightness, shooters } = planet();
  player.copy(onGround(100, 0));
  const ship = new ClimateShip(context, { x: 220, y: 0, z: 0, yaw: 0.4 }, 'cruiser');
  step(6);
  expect(ship.floating).toBe(true);
  expect(Math.abs(toLocal(ship.g.position).y)).toBeLessThan(0.5);
  expect(uprightness(ship.g)).toBeGreaterThan(0.999);
  expect(new Set(shooters)).toEqual(new Set([ship]));
  for (const { frame } of ship.compartments.slice(0, 4)) ship.release(frame);
  step(6);
  expect(toLocal(ship.g.position).y).toBeLessThan(-6);
});

test.each([
  { name: 'big', build: buildSpaceport },
  { name: 'pocket', build: buildPocketSpaceport },
])('the $name rocket climbs straight up on its flame', ({ build }) => {
  const { context, step, flares } = planet();
  const { rocket } = build(context, MIDDLE);
  rocket.countdown = 0.1;
  rocket.start();
  step(1);
  flares.length = 0;
  step(4);
  const { x, y, z } = toLocal(rocket.g.position);
  expect(rocket.phase).toBe('launch');
  expect(y).toBeGreaterThan(60);
  expect(Math.hypot(x, z)).toBeLessThan(5);
  expect(flares).toHaveLength(240);
});

test('the big rocket topples without its deck, while the guns fire at the player', () => {
  const { context, step, player, shooters } = planet();
  player.copy(onGround(0, -200));
  const { rocket, pad, guns } = buildSpaceport(context, MIDDLE);
  step(3);
  expect(new Set(shooters)).toEqual(new Set(guns));
  pad.release(pad.deck);
  step(20, () => rocket.phase === 'wreck');
  expect(rocket.phase).toBe('wreck');
});

test('the tower falls on the pocket rocket and wrecks it', () => {
  const { context, step, messages } = planet();
  const { rocket, tower } = buildPocketSpaceport(context, MIDDLE);
  tower.release(tower.feet[0]!);
  step(12, () => rocket.phase === 'wreck');
  expect(messages).toContain('БАШНЯ ПОПАЛА В РАКЕТУ');
  expect(rocket.snapshot().phase).toBe('wreck');
  expect(rocket.snapshot().altitude).toBeLessThan(8);
});

test('the cabin shuttles clear of the bulging ground, and falls when a station goes', () => {
  const { context, step, actors, ground, uprightness } = planet();
  const site = (x: number, z: number) => ({ x, y: heightAt(x, z), z });
  const cableway = new Cableway(context, site(-60, -90), site(-90, 60));
  const { cabin, supports } = cableway;
  actors.push(cableway);
  cableway.speed = 8;
  let lowest = 99;
  step(25, () => {
    lowest = Math.min(lowest, ground.altitude(cabin.g.position));
  });
  expect(cableway.dir).toBe(-1);
  expect(lowest).toBeGreaterThan(2);
  expect(uprightness(supports[1]!.g)).toBeCloseTo(1);
  for (const id of supports[0]!.poles) supports[0]!.release(id);
  step(5);
  expect(Math.abs(ground.altitude(cabin.g.position))).toBeLessThan(2.2);
});

test('a leaning pine swings down over its stump, the way it leans', () => {
  const { context, step, physics } = planet();
  const pine = buildChainTree(context, MIDDLE, 0, 0, 'pine', 16);
  pine.release(pine.root);
  pine.settle();
  const trunk = physics.links.links[0]!.dynamic;
  step(6);
  const { x, y, z } = toLocal(trunk.position);
  expect(y).toBeLessThan(PLAIN + 4);
  expect(z).toBeGreaterThan(6);
  expect(Math.abs(x)).toBeLessThan(3);
});

test('a fumarole steams upwards, and a burnt fuel tank throws its pieces onto the ground', () => {
  const { context, step, player, steam, ground, debris, explosions } = planet();
  player.copy(onGround(0, 60));
  buildFumarole(context, { ...MIDDLE, x: 40 });
  const tank = buildFuelTank(context, MIDDLE);
  tank.ignite();
  step(15, () => explosions.length > 0);
  expect(ground.altitude(steam[0]!)).toBeCloseTo(2, 1);
  expect(ground.altitude(explosions[0]!)).toBeGreaterThan(0);
  step(4);
  const lying = debris.map(({ m }) => ground.altitude(m.position));
  expect(lying.length).toBeGreaterThan(0);
  expect(Math.min(...lying)).toBeGreaterThan(-0.5);
  expect(Math.max(...lying)).toBeLessThan(10);
});
