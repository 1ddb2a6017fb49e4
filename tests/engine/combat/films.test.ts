import { type BufferGeometry, Group, type Material, type Mesh, type Object3D, PerspectiveCamera, Vector3 } from 'three';
import { beforeAll, expect, test } from 'vitest';
import type { AmmoId } from '../../../src/catalogues/ids';
import { litView } from '../../play/lit-view';
import { expectPicture } from '../../play/picture';
import { play } from '../runtime/control/player';

const GROUND = 12; // m
const COLUMNS = 32;
const ROWS = 11;
/** Smoke never rolls twice the same way: so many letters of a film may differ when only chance has changed. */
const CHANCE = 25;
const player = play();
const { game, frames } = player;
const { x: homeX, z: homeZ } = game.player.pos;

/** Fire, smoke and marks are see-through. Everything else belongs to the land. */
const isScenery = (thing: Object3D): boolean => {
  if (thing === game.player.t.g || /^(chips|batches|cell-planet-nuclear-laser)$/.test(thing.name)) return false;
  const { material } = thing as Mesh<BufferGeometry, Material>;
  return thing instanceof Group || thing.name === 'water' || material?.transparent === false;
};

// All on one plain without anything on it, each at a place of its own: smoke takes its time to go.
beforeAll(() => {
  game.terrain.refresh(...game.terrain.reshape(homeX, homeZ, 230, () => GROUND));
  game.godMode.set(true);
  frames(60);
  for (const thing of game.registry.entities) thing.alive = false;
  for (const thing of [...game.stage.scene.children]) if (isScenery(thing)) thing.removeFromParent();
});

const camera = new PerspectiveCamera(40, 1.5, 0.5, 400);
const spot = (right: number, ahead: number, up = 0) => new Vector3(homeX + right, GROUND + up, homeZ + ahead);

/** Moments of one event side by side, each so many metres wide. */
class Film {
  private readonly strip: string[] = [];

  constructor(private readonly width: number) {}

  shoot(at: Vector3): this {
    const { strip, width } = this;
    // It grows wherever the tank is.
    game.stage.scene.getObjectByName('undergrowth')?.removeFromParent();
    camera.position.set(at.x + 1.37 * width, at.y + 0.4 * width, at.z);
    camera.lookAt(at.x, at.y + 0.25 * width, at.z);
    camera.updateMatrixWorld();
    camera.updateProjectionMatrix();
    const frame = litView(game.stage.scene, camera, {
      columns: COLUMNS,
      rows: ROWS,
      reach: 2.1 * width,
      exposure: 1,
      sky: 0.4,
      hasSmoke: true,
    });
    // What hardly stands out against the sky is air: thin haze never drifts twice the same way.
    const lines = frame.replace(/[+*x]/g, ' ').split('\n');
    lines.forEach((line, row) => {
      strip[row] = `${strip[row] ?? ''}${line.padEnd(COLUMNS)}|`;
    });
    return this;
  }

  expect(name: string): Promise<void> {
    return expectPicture(`films/${name}`, this.strip.join('\n'), CHANCE);
  }
}

function fireAt(ammo: AmmoId, at: Vector3): void {
  if (ammo !== 'he') game.publicGame.ammo(ammo);
  Object.assign(game.player, { reload: 0, heavy: 0 });
  expect(game.aim.aimTurretAt(at.toArray())).toBe(true);
  frames(1);
  game.publicGame.fire(ammo === 'he');
}

/** Frames until something blows up. */
function waitForBlast(): Vector3 {
  const { explode } = game.battle;
  let place: Vector3 | undefined;
  game.battle.explode = (at, ...rest) => {
    place ??= new Vector3().copy(at);
    return explode(at, ...rest);
  };
  for (let frame = 0; frame < 400 && !place; frame++) frames(1);
  game.battle.explode = explode;
  return place!;
}

test.each<[AmmoId, number, number]>([
  ['ap', 60, 90],
  ['he', -60, 90],
  ['incendiary', 0, 80],
])('a round of %s, from the muzzle to its smoke', async (ammo, right, ahead) => {
  const film = new Film(40);
  fireAt(ammo, spot(right, ahead));
  frames(2);
  film.shoot(game.player.pos);
  frames(20);
  film.shoot(spot(right / 2, ahead / 2));
  const at = waitForBlast();
  for (const count of [3, 14, 40, 80]) {
    frames(count);
    film.shoot(at);
  }
  await film.expect(ammo);
});

test('a cluster round opens into its charges', async () => {
  const film = new Film(30);
  fireAt('cluster', spot(-80, 0));
  const { clusterOpenings } = game.combat.projectiles;
  const before = clusterOpenings.length;
  for (let frame = 0; frame < 300 && clusterOpenings.length === before; frame++) frames(1);
  const at = new Vector3(...clusterOpenings.at(-1)!.position).setY(GROUND);
  frames(5);
  film.shoot(at);
  waitForBlast();
  const fallen = game.combat.projectiles.projectiles[0]?.p ?? at;
  for (const count of [3, 12, 25, 60]) {
    frames(count);
    film.shoot(fallen);
  }
  await film.expect('cluster');
});

test('a blast in the water, and one in the air', async () => {
  const film = new Film(50);
  const pond = spot(80, 0);
  game.terrain.refresh(...game.terrain.reshape(pond.x, pond.z, 25, () => -6));
  pond.y = 0;
  game.battle.explode(pond, 15, 0);
  const sky = spot(0, -80, 30);
  game.battle.explode(sky, 15, 0);
  for (const count of [8, 40]) {
    frames(count);
    film.shoot(pond).shoot(sky);
  }
  await film.expect('water-and-air');
});

test('a plane that is shot down burns and falls', async () => {
  const film = new Film(60);
  const plane = game.callBomber();
  plane.pos.copy(spot(80, 80, 40));
  plane.dir.set(0, 0, -1);
  frames(5);
  film.shoot(plane.pos);
  plane.hitDamage(100);
  for (const count of [10, 60]) {
    frames(count);
    film.shoot(plane.pos);
  }
  await film.expect('plane');
});

test('an enemy drives, fires, smokes and burns, goes up and stays as a wreck', async () => {
  const film = new Film(18);
  const { x, z } = spot(-80, 80);
  const foe = game.spawnEnemy(x, z, 1, 'tiger');
  Object.assign(foe, { yaw: 0, sp: 9, cool: 99 });
  foe.wp.set(x, 0, z + 90);
  frames(40);
  film.shoot(foe.pos);
  foe.fire();
  frames(2);
  film.shoot(foe.pos);
  for (const share of [0.4, 0.1]) {
    foe.hp = share * foe.hpMax;
    frames(70);
    film.shoot(foe.pos);
  }
  await film.expect('enemy');
  const end = new Film(50);
  foe.destroy();
  for (const count of [4, 40, 200]) {
    frames(count);
    end.shoot(foe.pos);
  }
  await end.expect('enemy-ends');
});

test('broken modules smoke where they are, and shells that caught fire burn', async () => {
  const film = new Film(15);
  const { combat, pos } = game.player;
  film.shoot(pos);
  combat.modules.engine = 10;
  frames(150);
  film.shoot(pos);
  Object.assign(combat, { modules: { engine: 100, turret: 100, ammo: 0 }, ammoCookoff: true });
  frames(150);
  film.shoot(pos);
  await film.expect('modules');
});
