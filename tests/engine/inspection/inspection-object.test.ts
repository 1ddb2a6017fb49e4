import { expect, test } from 'vitest';
import { createInspection, type Inspection } from '../../../src/engine/inspection/inspection-object';
import { startGame } from '../../../src/engine/runtime/start/start-engine';
import { fakeHost } from '../fake-host';

function inspect(address = '?mode=sandbox&world=classic&seed=7') {
  const host = fakeHost(`https://game.test/${address}`);
  const game = startGame(host, createInspection);
  return { host, game, tank: host.published.__tank as Inspection };
}

test('time advances by whole steps, at most a minute, and not past the end of the run', () => {
  const { host, tank } = inspect();
  host.page.press('startBtn');
  const steps = (): number => tank.worldLayers().surfaceSteps;
  tank.advanceSim(0);
  expect(steps()).toBe(0);
  tank.advanceSim(1.01);
  expect(steps()).toBe(61);
  tank.freezeSimulation(true);
  host.frame();
  expect(steps()).toBe(61);
  expect(tank.globeAdvance(5)).toBeUndefined();
  expect(steps()).toBe(61);

  tank.damagePlayer();
  tank.advanceSim(120);
  expect(tank.getState()).toMatchObject({ started: true, ended: true, seed: 7, hp: 0 });
  expect(steps()).toBeLessThan(61 + 3 * 60);
});

test('the tank is put down where it is told to, but not beyond the map', () => {
  const { game, tank } = inspect();
  // Nothing else stands round the place where the run begins.
  const { x, z } = game.placement.homeSpawn;
  tank.relocate(x + 10, z, 1);
  tank.advanceSim(2);
  expect(game.player.pos.x).toBeCloseTo(x + 10, 0);
  expect(game.player.yaw).toBeCloseTo(1, 1);
  expect(() => tank.relocate(game.terrain.half - 10, 0)).toThrow('Outside map');
});
