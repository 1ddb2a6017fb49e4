import {
  Box3,
  type BufferAttribute,
  type BufferGeometry,
  Color,
  type Line,
  type Mesh,
  type MeshBasicMaterial,
  PerspectiveCamera,
  PointLight,
  Scene,
  Vector3,
} from 'three';
import { expect, test } from 'vitest';
import type { LaserWorld } from '../../../../src/engine/combat/laser/laser-trace';
import { type LaserOptions, type LaserPulse, NuclearLaser } from '../../../../src/engine/combat/laser/nuclear-laser';
import { createSurfaceLaser } from '../../../../src/engine/combat/laser/surface-laser';
import { createWorldLaser, transferLaserState } from '../../../../src/engine/combat/laser/world-laser';
import type { ShotLaunch } from '../../../../src/engine/contracts/sub-world';
import { isShown } from '../../../play/drawn-things';
import { FrameDrawer } from '../../../play/software-gl/frame-drawer';
import { Diary, expectFilm } from '../../structures/film';
import { firingRange } from '../firing-range';

const STEP = 1 / 60;
const up = (z: number) => new Vector3(0, 0, z);

function build(world: Partial<LaserWorld> = {}, options: LaserOptions = {}) {
  const pulses: LaserPulse[] = [];
  const player = { alive: true };
  const laser = new NuclearLaser(
    { scene: new Scene(), player, launch: () => ({ origin: up(0), direction: up(2) }), ...world },
    { onPulse: (pulse) => pulses.push(pulse), ...options },
  );
  const run = (seconds: number): void => {
    for (let step = Math.round(seconds / STEP); step > 0; step--) laser.update(STEP);
  };
  return { laser, pulses, player, run };
}

test('held for 3.2 s it fires once, fades, cools down and wants to be let go first', () => {
  const barrel = { origin: up(0), direction: up(2) };
  const heard: unknown[] = [];
  const { laser, pulses, run } = build({ launch: () => barrel, event: (event) => heard.push(event) });
  laser.setHeld(true);
  run(3.15);
  expect([laser.phase, pulses.length]).toEqual(['charging', 0]);
  run(0.05);
  expect([laser.phase, pulses.length, laser.cooldown]).toEqual(['pulse', 1, 10]);
  expect(laser.state()).toMatchObject({ actualBeamLength: 900, needsRelease: true, pulseId: 'nuclear-laser-1' });
  expect(laser.events.map(({ type, index }) => (index ? `${index}` : type))).toEqual([
    'laser-charge-start',
    ...['1', '2', '3', '4'],
    'laser-fired',
  ]);
  expect(heard, 'by the world, which gives it its sounds').toEqual(laser.events);
  // The beam stays where it was fired while the turret turns on.
  barrel.direction.set(1, 0, 0);
  expect(laser.trace()?.position.toArray()).toEqual([900, 0, 0]);
  expect(laser.state().target?.position).toEqual([0, 0, 900]);
  run(0.45);
  expect(laser.phase).toBe('fading');
  run(0.2);
  expect(laser.phase).toBe('cooldown');
  run(9.35 + 4);
  expect([laser.phase, pulses.length]).toEqual(['idle', 1]);
  laser.setHeld(false);
  laser.setHeld(true);
  run(3.25);
  expect(pulses).toHaveLength(2);
});

test('a charge is lost when the control is let go, the player dies or the barrel is gone; no cooldown follows', () => {
  let hasBarrel = true;
  const launch = () => (hasBarrel ? { origin: up(0), direction: up(1) } : undefined);
  const { laser, player, pulses, run } = build({ launch });
  const lose = (how: () => void): string | undefined => {
    laser.setHeld(true);
    run(3.1);
    how();
    run(0.05);
    return laser.lastReason;
  };
  expect(lose(() => laser.setHeld(false))).toBe('released');
  expect(lose(() => Object.assign(player, { alive: false }))).toBe('death');
  player.alive = true;
  hasBarrel = true;
  expect(
    lose(() => {
      hasBarrel = false;
    }),
  ).toBe('invalid-muzzle');
  expect([laser.phase, laser.cooldown, pulses.length]).toEqual(['idle', 0, 0]);
});

test.each([
  { name: 'the nearer one of two', target: 50, ground: 30, kind: 'terrain', distance: 30 },
  { name: 'the target before the ground at the same place', target: 40, ground: 40, kind: 'target', distance: 40 },
  { name: 'nothing behind the muzzle', target: -5, ground: undefined, kind: 'range', distance: 900 },
])('the beam ends at $name', ({ target, ground, kind, distance }) => {
  const { laser } = build({
    contact: () => ({ point: up(target), hit: { id: 'crate', kind: 'box' } }),
    physics: { groundContact: () => (ground === undefined ? undefined : { point: up(ground) }) },
  });
  expect(laser.trace()).toMatchObject({ kind, distance });
});

test('it gathers at the muzzle, and then all of it lies along the beam', () => {
  const scene = new Scene();
  const barrel = { origin: new Vector3(5, 2, 0), direction: new Vector3(1, 0, 0) };
  const { laser, run } = build({ scene, launch: () => barrel, contact: () => ({ point: new Vector3(45, 2, 0) }) });
  /** Of each part that is seen: where it begins and ends before the muzzle, and how wide it is, m. */
  const seen = () => {
    const places: Record<string, string> = {};
    scene.updateMatrixWorld();
    scene.traverse((node) => {
      if (!(node as Mesh).geometry || !isShown(node, scene)) return;
      const { min, max } = new Box3().setFromObject(node, true);
      places[node.name.replace('laser-', '')] = [min.x - 5, max.x - 5, max.z - min.z].map((m) => m.toFixed(1)).join();
    });
    return places;
  };
  laser.setHeld(true);
  run(3.1);
  expect(seen()).toMatchInlineSnapshot(`
    {
      "accumulating-core": "-0.3,0.3,0.5",
      "actual-contact-sight": "0.0,40.0,0.0",
      "charge-flash-0": "-0.0,0.2,0.2",
      "charge-flash-1": "0.2,0.4,0.2",
      "charge-flash-2": "0.4,0.5,0.2",
      "charge-ring-0": "0.0,0.0,0.3",
      "charge-ring-1": "0.3,0.3,0.5",
      "charge-ring-2": "0.6,0.6,0.7",
      "contact-flare": "39.8,40.2,0.4",
    }
  `);
  run(0.2);
  expect(seen()).toMatchInlineSnapshot(`
    {
      "accumulating-core": "-0.2,0.2,0.5",
      "charge-flash-0": "-0.0,0.2,0.2",
      "charge-flash-1": "0.2,0.4,0.2",
      "charge-flash-2": "0.4,0.5,0.2",
      "charge-ring-0": "0.0,0.0,0.3",
      "charge-ring-1": "0.3,0.3,0.5",
      "charge-ring-2": "0.6,0.6,0.7",
      "contact-flare": "39.5,40.5,1.1",
      "outer-helix": "0.0,40.0,0.9",
      "red-core": "0.0,40.0,0.1",
      "red-halo": "0.0,40.0,0.3",
    }
  `);
});

test('it glows as it gathers, and its beam is a full line from beside, from behind and from afar', async () => {
  const scene = new Scene();
  scene.background = new Color(0x30485c);
  const { laser, run } = build({ scene, contact: () => ({ point: up(60) }) });
  const drawer = new FrameDrawer();
  const camera = new PerspectiveCamera(50, 2, 0.1, 900);
  const see = (name: string, from: Vector3, to: Vector3) => {
    camera.position.copy(from);
    camera.lookAt(to);
    return drawer.expectFrame(`laser-${name}`, scene, camera);
  };
  laser.setHeld(true);
  run(3.1);
  await see('gathers', new Vector3(1.2, 0.6, -0.6), up(0.2));
  run(0.2);
  await see('beside', new Vector3(4, 1.5, 2), up(6));
  await see('behind', new Vector3(0.4, 0.7, -3), up(40));
  await see('afar', new Vector3(120, 30, 30), up(30));
});

test('aimed at the sky it leaves no spot there', () => {
  const scene = new Scene();
  let sky = true;
  const { laser, run } = build({ scene, contact: () => (sky ? undefined : { point: up(40) }) });
  const spot = scene.getObjectByName('laser-contact-flare')!;
  laser.setHeld(true);
  run(1);
  expect(isShown(spot, scene)).toBe(false);
  sky = false;
  run(0.1);
  expect(isShown(spot, scene)).toBe(true);
});

test('it swells, flashes and turns as it gathers, flares up and fades, and goes dark when it is let go', async () => {
  const scene = new Scene();
  let reach = 60;
  const { laser, run } = build({ scene, contact: () => ({ point: up(reach) }) }, { cooldown: 0.8 });
  const figures: Record<string, () => number> = { 'told: charged, tenths': () => 10 * laser.state().chargeProgress };
  scene.traverse((node) => {
    const name = node.name.replace('laser-', '');
    if (node instanceof PointLight) figures[`${name}: strength, tenths`] = () => 10 * node.intensity;
    const { material } = node as Mesh<BufferGeometry, MeshBasicMaterial>;
    if (!material) return;
    const whileSeen = (read: () => number) => () => (isShown(node, scene) ? read() : 0);
    const turned = (): number => (18 * node.rotation.z) / Math.PI;
    figures[`${name}: m wide, hundredths`] = whileSeen(() => 100 * node.scale.x);
    figures[`${name}: cm before the muzzle`] = whileSeen(() => 100 * node.position.z);
    figures[`${name}: not clear, tenths`] = whileSeen(() => 10 * material.opacity);
    figures[`${name}: turned left, tens of °`] = whileSeen(turned);
    figures[`${name}: turned right, tens of °`] = whileSeen(() => -turned());
  });
  await expectFilm('../battles/laser', {
    seconds: 6.4,
    diary: new Diary(),
    debris: [],
    scene,
    step: run,
    figures,
    deeds: [
      [0, () => laser.setHeld(true)],
      [4, () => laser.setHeld(false)],
      [4.1, () => (reach = 300)],
      [4.2, () => laser.setHeld(true)],
      [5.6, () => laser.setHeld(false)],
    ],
  });
});

test('what one world has heated up is still hot in the next', () => {
  const [first, second] = [build(), build()];
  first.laser.setHeld(true);
  first.run(3.2 + 4);
  transferLaserState(first.laser, second.laser);
  expect(second.laser).toMatchObject({ phase: 'cooldown', pulses: 1 });
  expect(second.laser.cooldown).toBeCloseTo(6);
  expect(first.laser.pulse).toBeUndefined();
});

test('on the flat map it burns through a tank, and the blast spares that one', () => {
  const range = firingRange();
  const { battle, combat, view, blasts, registry } = range;
  const tank = range.enemy(0, 120);
  const neighbour = range.enemy(14, 120);
  const launch = { origin: new Vector3(0, 7, 8), direction: up(1) } as ShotLaunch;
  const laser = createSurfaceLaser({
    battle,
    view,
    hitReport: combat.hitReport,
    laserLaunch: () => launch,
    quality: () => 1,
  });
  const beam = battle.scene.getObjectByName('laser-red-core')!;
  // The camera is still out with a shell.
  Object.assign(view, { followedShell: {}, impactFollow: {} });
  laser.setHeld(true);
  for (let step = 0; step < 200; step++) {
    expect(isShown(beam, battle.scene)).toBe(blasts.length > 0);
    laser.update(STEP);
  }
  battle.scene.updateMatrixWorld();
  const { min, max } = new Box3().setFromObject(beam);
  expect([min.z, max.z]).toEqual([expect.closeTo(8), expect.closeTo(117, -1)]);
  const flare = battle.scene.getObjectByName('laser-contact-flare')!;
  expect(flare.position.z).toBeCloseTo(max.z);
  expect(1000 - tank.hp).toBeGreaterThan(300);
  expect(1000 - neighbour.hp).toBeGreaterThan(100);
  expect(tank.combat?.lastHit?.source).toBe('direct');
  expect(blasts).toMatchObject([{ id: 'nuclear-laser', R: 42 }]);
  expect(battle.score.stats).toMatchObject({ shots: 1, hits: 1 });
  expect(range.page.texts.get('hit-report-detail')).toContain('КОРМА');
  expect(range.heard.shots).toHaveLength(1);
  expect(view, 'it comes back for the beam').toMatchObject({ followedShell: undefined, impactFollow: undefined });
  // What moves by its points is sent to the graphics card anew.
  const sent = ['laser-actual-contact-sight', 'laser-outer-helix'].map((name) => {
    const { geometry } = battle.scene.getObjectByName(name) as Line;
    return (geometry.getAttribute('position') as BufferAttribute).version;
  });
  expect(Math.min(...sent)).toBeGreaterThan(5);
  const glow = battle.scene.getObjectByName('laser-muzzle-light') as PointLight;
  expect(glow.intensity).toBeGreaterThan(0.5);
  for (let step = 0; step < 60; step++) laser.update(STEP);
  expect([glow.intensity, isShown(beam, battle.scene)]).toEqual([0, false]);

  const { heightWithDeck } = battle.ground;
  expect(laser.trace()?.hitKind).toBe('enemy');
  battle.ground.heightWithDeck = (_x, z) => (z > 40 && z < 60 ? 12 : 5);
  expect(laser.trace()?.position.z, 'a hill before it').toBeCloseTo(40, 0);
  battle.ground.heightWithDeck = heightWithDeck;
  registry.entities.length = 0;
  launch.direction.set(0, -0.1, 1).normalize();
  expect(laser.trace()).toMatchObject({ kind: 'target', hitId: 'g' });
  expect(laser.trace()?.position.y).toBeCloseTo(5, 5);
});

test('below the ground a pulse counts as a shot, ends the look at the last one, and blows up what it meets', () => {
  const told: string[] = [];
  const blasts: [Vector3, number][] = [];
  const launch = () => ({ origin: new Vector3(0, 5, 0), direction: new Vector3(0, -0.1, 1).normalize() }) as ShotLaunch;
  const laser = createWorldLaser({
    scene: new Scene(),
    player: { alive: true },
    ctx: { launch, shot: () => told.push('counted') },
    height: () => 0,
    targets: () => [],
    explode: (point, radius) => blasts.push([point.clone(), radius]),
    shotCamera: { stop: () => told.push('camera back') },
  });
  laser.setHeld(true);
  for (let step = 0; step < 200; step++) laser.update(STEP);
  expect(told.sort()).toEqual(['camera back', 'counted']);
  expect(blasts).toEqual([[expect.objectContaining({ y: expect.closeTo(0), z: expect.closeTo(50) }), 42]]);
});
