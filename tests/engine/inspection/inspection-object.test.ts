import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { createInspection, type Inspection } from '../../../src/engine/inspection/inspection-object';
import { startGame } from '../../../src/engine/runtime/start/start-engine';
import type { Triple } from '../../../src/math/vectors';
import { fakeHost } from '../../play/fake-host';

function inspect(address = '?mode=sandbox&world=classic&seed=7') {
  const host = fakeHost(`https://game.test/${address}`);
  const game = startGame(host, createInspection);
  host.page.press('startBtn');
  return { host, game, tank: host.published.__tank as Inspection };
}

test('time advances by whole steps, at most a minute, and not past the end of the run', () => {
  const { host, tank } = inspect();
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

/** Whatever only reads and needs to be told nothing. */
const readers = [
  'getState combat combatInspection director operation tasks contracts enemyState aircraftState worldLayers airlift',
  'lowerFlightClearance lowerSupport lowerContacts apocalypse cellSupport planetSupport planetEnemySupport',
  'planetDevourerSupport planetDestructionState planetRaiderSupport globeState globeSupport globeProfile',
  'originalWorldProof terrainDelta shoreline nature treeGround boulders puddles climates roads locations railCrossings',
  'railError railContacts boundary airship poultry yard fleet vehicles structures buildings roofState frontier pocketPort',
  'performance spawnSafety shells projectileFX specialRounds clusterState pearState explosionState fragmentState',
  'physicsSnapshot dominoState arcState aimDiagnostics camera replayDebug arcade',
].flatMap((line) => line.split(' ')) as (keyof Inspection)[];

test.each(['world=classic&mode=campaign', 'world=wide&mode=contracts', 'world=classic&mode=tasks'])(
  'everything can be read at %s, in the menu and in battle',
  (query) => {
    const { game, tank } = inspect(`?${query}&seed=7`);
    const readAll = () =>
      Object.fromEntries(readers.map((name) => [name, JSON.stringify((tank[name] as () => unknown)())]));
    expect(readAll()).toMatchObject({
      treeGround: '[]',
      terrainDelta: '{"count":0,"sum":0,"mismatch":0}',
      contracts: expect.stringContaining('"done":0'),
    });
    tank.spawnEnemy();
    tank.spawnBomber();
    tank.focusHouse();
    tank.blastBuilding();
    game.publicGame.fire(true);
    tank.advanceSim(1);
    expect(readAll()).toMatchObject({
      terrainDelta: expect.stringContaining('"mismatch":0'),
      contracts: expect.stringContaining('"done":1'),
    });
  },
);

test('a test shot at the player meets his armour, or misses him', () => {
  const { game, tank } = inspect();
  tank.advanceSim(1);
  const { x, y, z } = game.player.pos;
  expect(tank.combatHit('player', [x - 30, y + 20, z], [x + 30, y + 20, z])).toEqual({ contact: false });
  expect(tank.combatHit('player', [x - 30, y + 1.8, z], [x + 30, y + 1.8, z])).toMatchObject({ source: 'direct' });
  expect(tank.combatHit(99, [0, 0, 0], [1, 0, 0])).toBeNull();
});

test('the tank is put where it is told to, but not beyond the map', () => {
  const { game, tank } = inspect();
  tank.relocate(40, -30, 1);
  tank.advanceSim(2);
  expect(game.player.pos.x).toBeCloseTo(40, 0);
  expect(() => tank.relocate(game.terrain.half - 10, 0)).toThrow('Outside map');
  expect(tank.focusLocation('nowhere')).toBeNull();
  expect(tank.focusArcade('train')).not.toBeNull();
});

test('a scene is ready as soon as it is set up: the gun looks at the house, and can be aimed from there', () => {
  const { game, tank } = inspect('?mode=sandbox&world=wide&seed=4');
  tank.focusHouse(3);
  const { position } = tank.buildings()[3] as { position: Triple };
  expect(game.player.pos.distanceTo(new Vector3(...position))).toBeLessThan(40);
  const arc = tank.arcState();
  const asRead = JSON.stringify(arc);
  tank.advanceSim(1);
  expect(Math.abs(game.player.ty)).toBeLessThan(0.2);
  expect(JSON.stringify(arc)).toBe(asRead);
});
