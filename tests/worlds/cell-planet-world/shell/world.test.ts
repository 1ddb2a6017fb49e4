import { beforeAll, describe, expect, test } from 'vitest';
import { type PlanetGame, planetGame } from './planet-game';

describe('the planet as a world', () => {
  let at: PlanetGame;
  beforeAll(async () => {
    at = await planetGame();
  }, 60_000);

  test('the tank arrives on its tracks, and drives', () => {
    const { game, world, pass, draw } = at;
    expect(game.player).toMatchObject({ ty: 0, elev: 0.08 });
    pass(2);
    draw();
    const { shoes, visualShoes, terrainAlignment } = world.support();
    for (const gap of [...shoes, ...visualShoes]) expect(Math.abs(gap)).toBeLessThan(0.25);
    expect(terrainAlignment).toBeGreaterThan(0.99);
    game.input.keys.KeyW = true;
    pass(4);
    game.input.keys.KeyW = false;
    expect(world.state().distance).toBeGreaterThan(20);
  });
});
