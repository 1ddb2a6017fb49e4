import { fileURLToPath } from 'node:url';
import { type Mesh, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import type { LaserPulse } from '../../../src/engine/library';
import type { GlobeBomber } from '../../../src/worlds/arcade-globe-world/actors/globe-bomber';
import type { GlobeProjectileRuntime } from '../../../src/worlds/arcade-globe-world/rounds/projectile-runtime';
import { warmUp } from '../../../src/worlds/arcade-globe-world/rounds/warm-up';
import type { GlobeHost } from '../../../src/worlds/arcade-globe-world/world/collaborators';
import { globeGame } from '../../play/games/globe-game';
import { puffsOf } from '../../play/puffs';
import { ReadyShaders } from '../../play/ready-shaders';
import { noteVoices } from '../../play/voices';
import { inPeace } from './content/peaceful-globe';

const known = fileURLToPath(new URL('../../pictures/page/globe-heard-and-told.txt', import.meta.url));

/** What of the page tells the player that something has happened. */
const NEWS = /^(feed-line|big$|hit-report-(title|detail))/;

test('whatever happens on the globe is heard, told and counted', async () => {
  const { game, host, world, content, pass, putTank } = inPeace(await globeGame(42));
  const { player, publicGame: keys, score } = game;
  const { surface, combatRuntime } = world;
  const weapons = world.weapons as GlobeProjectileRuntime;
  const { ctx, reinforcements, systems, waves } = content;
  const voices = noteVoices(game);
  const { camera, renderer } = game.stage;
  const shaders = new ReadyShaders(renderer);
  await warmUp(world.globe as unknown as GlobeHost, shaders.renderer, camera);
  const news = new Set<string>();
  const text = host.page.text.bind(host.page);
  vi.spyOn(host.page, 'text').mockImplementation((id, words) => {
    if (NEWS.test(id) && words) news.add(words.replace(/\d+/g, '#'));
    text(id, words);
  });
  const lines: string[] = [];
  /** What flies about so near a place. */
  const airRound = (place: Vector3): string => {
    const seen = new Set<string>();
    world.scene.traverseVisible((node) => {
      const { geometry, position } = node as Mesh;
      if (geometry?.type === 'RingGeometry' && position.distanceTo(place) < 8) seen.add('a ring');
      for (const { place: at, opacity, heat, height } of puffsOf(node)) {
        if (opacity < 0.05 || at.distanceTo(place) > 8) continue;
        seen.add(heat < 0.4 ? 'smoke' : height === undefined ? 'sparks' : 'fire');
      }
    });
    return [...seen].sort().join(', ') || 'nothing';
  };
  const happens = (what: string, act: () => unknown, place = player.pos, seconds = 0.05): void => {
    voices();
    news.clear();
    const { kills, hits, shots } = score.stats;
    act();
    pass(seconds);
    const counts = Object.entries({ kills, hits, shots }).flatMap(([name, before]) => {
      const more = Number(Reflect.get(score.stats, name)) - before;
      return more > 0 ? `${name} +${more}` : [];
    });
    const told = [...news, ...counts].join(' | ') || 'nothing';
    lines.push(`${what}\n  heard: ${voices().join(', ') || 'nothing'}\n  told: ${told}\n  seen: ${airRound(place)}`);
    world.render(shaders.renderer, camera);
  };
  const landed = () => pass(8, () => weapons.shots.length === 0);
  const fire = (ammo: Parameters<typeof keys.ammo>[0], heavy = false) => {
    keys.ammo(ammo);
    Object.assign(player, { elev: 0.3, reload: 0, heavy: 0 });
    expect(world.fire(heavy)).toBe(true);
  };

  putTank(systems.yard!.frame.toWorld({ x: 0, y: 0, z: -24 }));
  pass(7);
  const { right, forward } = world.globe.tank.frame();
  const beside = (metres: number) => surface.surfacePoint(player.pos.clone().addScaledVector(right, metres));
  keys.power(0.25);
  happens('a shot', () => fire('ap'));
  landed();
  happens('the heavy gun', () => fire('ap', true));
  landed();
  fire('cluster');
  happens('a cluster opens', () => pass(8, () => weapons.shots.length > 1));
  landed();
  for (const metres of [20, 150]) {
    const place = beside(metres);
    happens(`a blast ${metres} m away`, () => ctx.explode(place, 6, 0), place);
  }
  const enemy = reinforcements.spawnEnemy(2, beside(40))!;
  enemy.update = () => true;
  happens('an enemy fires', () => enemy.fire(), enemy.pos);
  landed();
  const [from, to] = [player, enemy].map(({ pos }) => pos.clone().addScaledVector(surface.upAt(pos), 2)) as [
    Vector3,
    Vector3,
  ];
  const { point } = combatRuntime.contact(from, to, { ignoreEntity: player })!;
  const beam = { origin: from.toArray(), position: new Vector3().copy(point).toArray(), damage: 10, radius: 3 };
  const pulse = { ...beam, id: 'pulse', direction: to.clone().sub(from).normalize().toArray() };
  happens('the laser strikes it', () => combatRuntime.fireNuclearPulse(pulse as LaserPulse), enemy.pos);
  happens('it is destroyed', () => enemy.destroy(), enemy.pos);
  pass(6);
  happens('supplies', () => reinforcements.dropSupply('SHIELD', player.pos));
  happens('a raid', () => combatRuntime.action('airraid', 'АВИАНАЛЁТ'));
  const [plane] = reinforcements.bombers as [GlobeBomber];
  happens('its plane is hit', () => plane.hitDamage(500), plane.pos);
  pass(15);
  const river = new Vector3();
  const surfacing = () => {
    combatRuntime.action('submarine', 'ЛОДКА');
    river.copy(content.arcade.sub!.pos);
  };
  happens('a submarine', surfacing, river);
  world.atlasAction('exit');

  // Small rounds skip off a rock that they only graze.
  const [graze] = content.entities.flatMap((stone) => {
    if (stone.kind !== 'boulder' || !stone.alive) return [];
    const up = surface.upAt(stone.pos);
    const way = forward.clone().projectOnPlane(up).normalize();
    return Array.from({ length: 30 }, (_, step) => 1.1 - 0.02 * step).flatMap((height) => {
      const from = stone.pos
        .clone()
        .addScaledVector(up, height * stone.radius)
        .addScaledVector(way, -12);
      const met = combatRuntime.contact(from, from.clone().addScaledVector(way, 24));
      const slant = met?.hit === stone ? new Vector3().copy(met.point).sub(stone.pos).normalize().dot(way) : 0;
      const velocity = way.clone().multiplyScalar(200);
      return slant < -0.05 && slant > -0.33
        ? [{ shell: { position: from, velocity }, place: new Vector3().copy(met!.point) }]
        : [];
    });
  });
  happens(
    'a shell glances off a stone',
    () => ctx.projectile({ ...graze!.shell, ammo: 'ap', owner: 'p' }),
    graze!.place,
    0.1,
  );
  landed();

  game.godMode.set(false);
  happens('the tank is hit', () => player.damage(20, 'ПРОВЕРКА', { source: 'direct' }));
  game.godMode.set(true);
  Object.assign(waves, { enemyMode: true, waveCountdown: 0.01 });
  happens('a wave', () => undefined);
  pass(8);
  happens('the end of a wave', () => {
    for (const one of content.enemies) if (one.alive) one.destroy();
    pass(1);
  });
  waves.enemyMode = false;
  const { gate } = systems;
  happens('the ice breaks', () => {
    gate!.release(gate!.core);
    gate!.settle();
  });
  expect([...shaders.late], 'nothing of it holds up a frame').toEqual([]);
  await expect(lines.join('\n')).toMatchFileSnapshot(known);
});
