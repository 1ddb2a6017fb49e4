import { afterEach, expect, test } from 'vitest';
import { GlobeBomber } from '../../../../src/worlds/arcade-globe-world/actors/globe-bomber';
import { paintsOf } from '../../../play/paints';
import { SceneFilm } from '../../../play/scene-film';
import { firingRange } from './firing-range';

// Far from the map's middle: there a frame of the ground differs from the flat map's.
const range = await firingRange(undefined, { cell: 15, spawn: { position: [400, 10, -400], yaw: 1 } });
const { world, actors, at, pass } = range;
const { environment } = world.globe;
const LAND = [environment.groundMesh, environment.waterMesh, environment.look.flora.root];

// Until the smoke has gone.
afterEach(() => {
  range.clear();
  pass(10);
});

const film = (): SceneFilm => new SceneFilm(range, { without: LAND });

test('a shell leaves in a flash, flies and bursts', async () => {
  const shot = film();
  const { player, weapons } = range;
  const target = at(60, -60);
  range.shoot('ap', target);
  shot.shoot(player.pos, 32);
  pass(0.3);
  shot.shoot(weapons.shots[0]!.p, 40);
  pass(8, () => weapons.shots.length === 0);
  for (const seconds of [0.1, 1.2]) {
    pass(seconds);
    shot.shoot(target, 40);
  }
  await shot.expect('globe-shell');
});

test('an enemy patrols, fires, burns and goes to pieces', async () => {
  const [life, end] = [film(), film()];
  const tank = range.enemy(40, 60, { skin: 'tiger' });
  pass(3);
  life.shoot(tank.pos, 16);
  tank.fire();
  life.shoot(tank.pos, 16);
  const clean = paintsOf(tank.g);
  tank.damage(0.8 * tank.hpMax, { source: 'direct' });
  expect(paintsOf(tank.g), 'its paint chars').not.toBe(clean);
  tank.combat.modules.engine = 10;
  pass(1);
  life.shoot(tank.pos, 16);
  await life.expect('globe-enemy');
  tank.destroy();
  for (const seconds of [0.1, 0.6, 3]) {
    pass(seconds);
    end.shoot(tank.pos, 40);
  }
  await end.expect('globe-enemy-ends');
});

test('a bomber drops its stick, is hit, falls and crashes', async () => {
  const raid = film();
  const bomber = new GlobeBomber(actors, { seed: 7 });
  pass(40, () => bomber.bombsDropped === 2);
  pass(0.2);
  raid.shoot(bomber.pos, 50);
  bomber.hitDamage(500);
  pass(0.1);
  raid.shoot(bomber.pos, 50);
  pass(0.8);
  raid.shoot(bomber.pos, 50);
  pass(20, () => bomber.crashed);
  pass(0.3);
  raid.shoot(bomber.pos, 70);
  await raid.expect('globe-bomber');
});
