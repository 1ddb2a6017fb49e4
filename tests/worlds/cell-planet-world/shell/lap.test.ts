import { expect, test } from 'vitest';
import { driveTo } from '../../../play/bots/threat-bot';
import { OPERATION, planetGame } from '../../../play/games/planet-game';

const LEGS = 48;

test('by its operation, a driver goes once round the planet, and his own shell ends the run', async () => {
  const at = await planetGame(OPERATION);
  const { game, host, world, planet, pass } = at;
  const { player } = game;
  game.godMode.set(true);
  for (let leg = 1; leg <= LEGS; leg++) {
    const goal = planet.terrain.surfacePoint(planet.locations.routeNormal((2 * Math.PI * leg) / LEGS));
    // Whatever stands in the way gives way to the low gear.
    if (driveTo(at, goal, 8)) continue;
    game.publicGame.crawl(true);
    driveTo(at, goal, 25);
    game.publicGame.crawl(false);
  }
  expect(world.state().distance).toBeGreaterThan(2 * Math.PI * planet.terrain.radius);
  expect(player.pos.angleTo(planet.locations.routeNormal(0))).toBeLessThan(0.05);

  pass(2);
  game.godMode.set(false);
  player.hp = 0.1;
  player.elev = -0.45;
  world.fire(true);
  pass(0.5);
  expect(player.alive).toBe(false);
  pass(3);
  host.frame(3000);
  expect(game.run.ended).toBe(true);
  expect([...host.page.texts.values()].join()).toContain('СВОЙ ВЗРЫВ В ЦИТОПЛАЗМЕ');
});
