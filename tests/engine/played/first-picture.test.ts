import { Raycaster, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { pass, playableGame } from '../../play/games/playable-game';
import { placeOnPage } from '../../play/screen';

/** On the first maps the ground near the target has no room for a tank; on the last ones it lies low, or few places see it. */
test.each([
  ['launch', 'classic', 1234],
  ['freight', 'classic', 4],
  ['fishing', 'classic', 1234],
  ['coop', 'classic', 3],
  ['launch', 'wide', 77],
  ['fishing', 'classic', 26891],
  ['coop', 'wide', 37752],
  ['cave-light', 'classic', 5],
  ['descent', 'wide', 6],
])('%s on %s map %i begins with its target beside or above the tank, and a sign on it', async (id, map, code) => {
  const { game, host } = await playableGame(`mode=operations&operation=${id}&world=${map}&seed=${code}`);
  const upright = new Vector3(0, 1, 0).applyQuaternion(game.player.t.g.quaternion);
  expect(upright.y).toBeGreaterThan(0.97);
  for (let frame = 0; frame < 4; frame++) host.frame(50);
  const marker = id === 'descent' ? 'route-marker' : 'world-mission-marker';
  const sign = placeOnPage(host.page, marker);
  expect(Math.abs(sign?.x ?? 1)).toBeLessThan(0.25);
  expect(Math.abs(sign?.y ?? 1)).toBeLessThan(0.6);
  expect(host.page.classes.has(`${marker} offscreen`)).toBe(false);
  // Whoever has to look for it first doesn't know what he plays.
  expect(Number.parseInt(host.page.texts.get(`${marker}-distance`)!, 10)).toBeLessThan(200);
  const eye = game.stage.camera.position;
  const way = new Vector3(sign!.x, sign!.y, 1).unproject(game.stage.camera).sub(eye).normalize();
  expect(new Raycaster(eye, way).intersectObject(game.player.t.g)).toEqual([]);
});

test('after the descent the sign stands over the mountain, then on its boss, and a replay has him in it', async () => {
  const { game, host } = await playableGame('mode=operations&operation=descent&world=classic&seed=7');
  // It begins on the ramp before the ice.
  expect(game.player.pos.distanceTo(game.descentApproach!)).toBeLessThan(12);
  game.operations!.runner.story!.visitedLower = true;
  const dish = game.places.site('bigdish')!;
  game.helicopter.deliver(dish, 0);
  await game.apocalypse.load();
  pass(game, 1);
  const { target } = game.missions.routeCard!.marker;
  const over = target!.position[1] - dish.y;
  expect([target!.label, over > 10 && over < 40]).toEqual(['ГОРА ПРОСЫПАЕТСЯ', true]);
  pass(game, 14);
  const boss = game.apocalypse.current!.boss!;
  const head = boss.parts.get(boss.head)!.m.getWorldPosition(new Vector3());
  game.aim.aimTurretAt(head.toArray());
  for (let frame = 0; frame < 20; frame++) host.frame(50);
  const sign = placeOnPage(host.page, 'route-marker');
  const seen = head.project(game.stage.camera);
  expect(sign).toEqual({ x: expect.closeTo(seen.x), y: expect.closeTo(seen.y) });
  game.replay.seal();
  const recorded = game.replay.clip!.actors.filter(({ nodeId }) => boss.g.getObjectById(nodeId));
  // His skin follows his bones.
  expect(new Set(recorded.map(({ isBone }) => isBone)).size).toBe(2);
});
