import type { Vector3 } from 'three';
import { afterEach, expect, test } from 'vitest';
import { GlobeBomber } from '../../../../src/worlds/arcade-globe-world/actors/globe-bomber';
import { paintsOf } from '../../../play/paints';
import { expectKnown } from '../../../play/picture';
import { SceneFilm } from '../../../play/scene-film';
import { readTable, writeTable } from '../../../play/tables';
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

const film = (slips?: number): SceneFilm => new SceneFilm(range, { without: LAND, slips });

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
  const [life, end] = [film(), film(5)];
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

test('a shell wears the paint of whoever fires it, and so do its bomblets; a bomb is no shell', async () => {
  const { game, weapons } = range;
  const { publicGame: keys, loadout } = game;
  const seen: string[] = [];
  const note = (what: string) => void seen.push(`${what}: ${paintsOf(weapons.shots.at(-1)!.m)}`);
  keys.cycleRoundSkin();
  range.shoot('ap', at(60, 60));
  note('his shell');
  range.shoot('cluster', at(60, 60));
  pass(8, () => weapons.shots.some(({ clusterGroup }) => clusterGroup));
  note('his bomblet');
  range.dummy(-60, 0).fire();
  note("an enemy's shell");
  const bomber = new GlobeBomber(actors, { seed: 7 });
  pass(40, () => bomber.bombsDropped > 0);
  note('a bomb');
  while (loadout.roundSkin !== 'factory') keys.cycleRoundSkin();
  const now = seen.join('\n');
  await expectKnown('rounds/on-the-globe', now, (known) => known === now);
});

test('each kind of smoke and fire has its own colour and size, and rises at its own pace', async () => {
  const { clouds } = range.combatRuntime.projectileFX;
  const kinds: Record<string, (place: Vector3) => unknown> = {
    steam: actors.steam,
    smoke: actors.smoke,
    'a damaged module': (point) => actors.combatFx({ point, size: 1.1, color: 0x202020 }),
    'a burning module': (point) => actors.combatFx({ point, fire: true }),
    'an open fire': (place) => actors.fire(place, 0.5, 0),
    'a rocket': (place) => actors.flare(place, 0.5, 0),
    'a crater': actors.erupt,
  };
  const rows = Object.entries(kinds).map(([name, ask], index) => {
    const place = at(40 * index - 120, 80);
    ask(place);
    const up = range.up(place);
    const near = clouds.filter(({ position }) => position.distanceTo(place) < 14);
    const traits = near.map(({ colour, size, total, v }) => [...colour.toArray(), size, total, v.dot(up)]);
    const means = ['red', 'green', 'blue', 'm', 's', 'm/s'].map((_, at) =>
      Number((traits.reduce((sum, one) => sum + one[at]!, 0) / near.length).toFixed(2)),
    );
    return [name, [near.length, ...means]] as const;
  });
  const now = writeTable(['puffs', 'red', 'green', 'blue', 'm', 's', 'm/s'], rows);
  await expectKnown('effects/globe-puffs', now, (known) => {
    const others = readTable(known);
    // A crater's clouds differ by chance.
    const isAlike = (number: number, other = Number.NaN): boolean => Math.abs(number - other) <= 0.02 + 0.2 * other;
    return [...readTable(now)].every(([name, numbers]) =>
      numbers.every((number, at) => isAlike(number, others.get(name)?.[at])),
    );
  });

  // Who falls or lies burning asks in every step.
  pass(6);
  const place = at(0, 80);
  pass(1, () => void actors.smoke(place));
  expect(clouds.filter(({ position }) => position.distanceTo(place) < 14).length).toBeLessThan(12);
});
