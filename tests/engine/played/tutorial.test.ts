import { expect, test } from 'vitest';
import { startRun } from '../../play/bots/flat-map/run';

test('the tutorial rings its target and lets the tower fall before it ends, and nothing takes the win away', async () => {
  const { game, host, wait } = await startRun('mode=operations&operation=launch&world=classic&intro=1&seed=2');
  const { tower, rocket, generator, fuel } = game.pocketPort!;
  const { director } = game.firstMinute!;
  await wait(1);
  for (const [elevation, way, thing] of [
    [-0.15, 'generator', generator],
    [0.05, 'fuel', fuel],
    [0.25, 'support', tower],
  ] as const) {
    game.player.elev = elevation;
    host.page.press(`first-way-${way}`);
    for (let frame = 0; frame < 20; frame++) host.frame(50);
    const target = game.firstMinute!.target()!;
    expect(target.distanceTo(thing.pos)).toBeLessThan(5);
    const { x, y } = target.project(game.stage.camera);
    const [left = 0, top = 0] = host.page.styles.get('first-target transform')?.match(/-?\d+/g)?.map(Number) ?? [];
    // The ring is 32 px across.
    const away = Math.hypot(left + 16 - 640 * (1 + x), top + 16 - 360 * (1 - y));
    expect(away, `ring at elevation ${elevation}`).toBeLessThan(12);
  }
  expect(host.storage.getItem('tank_first_minute')).toBeUndefined();
  tower.blast!(game.firstMinute!.target()!, 2, 500);
  for (let tenth = 0; tenth < 100 && !director.won; tenth++) await wait(0.1);
  expect([director.phase, host.storage.getItem('tank_first_minute')]).toEqual(['falling', 'done']);
  host.frame(50);
  host.frame(50);
  expect(['symbol', 'caption'].map((part) => host.page.texts.get(`first-target-${part}`))).toEqual(['↓', '9 тонн']);
  expect(game.firstMinute!.target()).toEqual(tower.pos);

  game.player.damage(10_000, 'БАШНЯ');
  await wait(1.9);
  expect(game.run.ended).toBe(false);
  await wait(6);
  // Nobody has shot at him.
  expect(game.registry.enemyTanks).toEqual([]);
  expect(host.page.texts.get('ovmsg')).toMatch(/^ДАЧА СПАСЕНА/);
  expect(rocket.phase).toBe('wreck');
});

test('once the rocket has gone there is nothing left to aim at', async () => {
  const { game, host, wait } = await startRun('mode=operations&operation=launch&world=classic&intro=1&seed=2');
  const isRinged = () => host.page.shown.get('first-target');
  await wait(1);
  host.frame(50);
  expect(isRinged()).toBe(true);
  Object.assign(game.pocketPort!.rocket, { countdown: 0.2 });
  await wait(1);
  host.frame(50);
  expect([game.firstMinute!.director.phase, isRinged()]).toEqual(['launched', false]);
});

test.each([104732, 1047293])(
  'the first shot wins where a ridge lay between start and spaceport: code %i',
  async (seed) => {
    const { game, wait } = await startRun(`mode=operations&operation=launch&world=classic&intro=1&seed=${seed}`);
    await wait(1);
    game.publicGame.fire();
    await wait(8);
    expect([game.firstMinute!.director.won, game.registry.enemyTanks]).toEqual([true, []]);
  },
);

test('the rocks of a new map lie still', async () => {
  const { game, wait } = await startRun('mode=sandbox&world=classic&seed=3884619069');
  const rocks = game.registry.entities.filter(({ name }) => name === 'БУЛЫЖНИК');
  const places = rocks.map(({ pos }) => pos.clone());
  await wait(5);
  expect(rocks.length).toBeGreaterThan(3);
  expect(rocks.map(({ pos }) => pos)).toEqual(places);
});
