import { expect, test } from 'vitest';
import { createInspection } from '../../../src/engine/inspection/inspection-object';
import { caveGame } from '../../play/games/cave-game';

const { game, host, world } = await caveGame();
const tank = createInspection(game);

test('the probes agree on floor and rock, as planned, as drawn and as the physics meets them', () => {
  host.frame();
  const floor = expect.closeTo(world.height(190, -170), 2);
  expect(tank.lowerGround(190, -170)).toMatchObject({ sample: floor, visible: floor, physical: floor });
  for (const kind of ['ceiling', 'wall', 'deck']) {
    const sheet = world.expanse.surfaces.find(({ surfaceKind }) => surfaceKind === kind)!;
    const there = sheet
      .probe(Math.round(sheet.nx / 2), Math.round(sheet.ny / 2))
      .point.map((value) => expect.closeTo(value, 2));
    expect(tank.lowerSurface(sheet.id)).toMatchObject({ kind, visible: there, physical: there });
  }
  expect(tank.lowerSurface('rock-9999')).toBeUndefined();
  expect(tank.lowerFlightClearance()).toMatchObject({ outsideShaftAboveRoof: 0 });
});

test('the tank is put on a deck, stands on it, aims and is looked at', () => {
  const { x, y, z } = world.expanse.route[16]!;
  expect(tank.lowerRelocate(x, z, 1, y)).toBe(true);
  const ticks = world.state().ticks;
  tank.lowerAdvance(2);
  const state = world.state();
  expect([state.ticks - ticks, state.position[1]]).toEqual([120, expect.closeTo(y, 0)]);
  expect(JSON.parse(JSON.stringify(state)).flora.living).toBeGreaterThan(1000);
  expect(tank.lowerSupport()).toMatchObject({ belts: [expect.closeTo(0, 0), expect.closeTo(0, 0)], rounds: [] });
  expect(tank.lowerAimAt([x + 60, y, z])).toBeTruthy();

  tank.lowerInspect([0, 90, 0], [x, y, z]);
  host.frame();
  expect(game.stage.camera.position.toArray()).toEqual([0, 90, 0]);
  tank.lowerInspect();
  expect(world.inspection).toBeNull();
});

test('the contacts name what the tank leans on', () => {
  const { pos } = world.mechanisms[0]!.structure;
  tank.lowerRelocate(pos.x, pos.z - 6, 0);
  tank.lowerAdvance(0.05);
  expect(tank.lowerContacts().map(({ kind }) => kind)).toContain('underworld-machine');
});
