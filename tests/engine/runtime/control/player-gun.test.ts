import { Object3D, PointLight, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { SpawnProtection } from '../../../../src/engine/combat/tank/spawn-protection';
import { ParticleEmitter } from '../../../../src/engine/effects/particle-emitter';
import { FlatGround } from '../../../../src/engine/ground-frame/flat-ground';
import { ShotOrbit } from '../../../../src/engine/rendering/cameras/shot-orbit';
import { PlayerAim } from '../../../../src/engine/runtime/control/player-aim';
import { PlayerGun } from '../../../../src/engine/runtime/control/player-gun';
import { WorldLayers } from '../../../../src/engine/runtime/layers/world-layers';
import { createLoadout } from '../../../../src/engine/runtime/state/loadout';
import { firingRange } from '../../combat/firing-range';

function armedTank() {
  const range = firingRange();
  const { battle, combat, view, models, shotEffects, player } = range;
  const layers = new WorldLayers(new Object3D());
  const loadout = createLoadout({});
  const shotOrbit = new ShotOrbit();
  const host = { now: () => 0, send() {} };
  const shared = { host, loadout, view, layers, shotOrbit, replaying: () => false };
  const aim = new PlayerAim({ ...shared, player, settings: {} as never, run: battle.run, slots: {} });
  const protection = new SpawnProtection();
  const gun = new PlayerGun({
    ...shared,
    battle,
    aim,
    projectiles: combat.projectiles,
    models,
    plumes: { muzzle() {} },
    emitter: new ParticleEmitter(battle.effects, new FlatGround({ height: () => 0 })),
    shotEffects,
    flashLight: new PointLight(),
    protection,
    tracks: combat.trackDamage,
    taskShot() {},
  });
  return { ...range, gun, aim, loadout, protection, shots: combat.projectiles.projectiles };
}

test('a shot lands where the gun was aimed, carries the tank’s own motion, and takes its time to load', () => {
  const { gun, aim, physics, player, step, blasts, shots, battle, protection } = armedTank();
  protection.arm(5);
  expect(aim.aimTurretAt([30, 5, 60])).toBe(true);
  gun.fire();
  // The shot pushes the tank back.
  expect(physics.tank!.velocity.z).toBeLessThan(0);
  gun.fire();
  expect(shots).toHaveLength(1);
  expect(battle.score.stats.shots).toBe(1);
  expect(player).toMatchObject({ reload: 1.15, reloadMax: 1.15, heavy: 0, rec: 1, settle: 0.26 });
  expect(protection.remaining).toBe(0);
  step(3);
  expect(blasts[0]?.at.distanceTo(new Vector3(30, 5, 60))).toBeLessThan(2.5);

  physics.tank?.velocity.set(9, 0, 0);
  physics.tank?.angularVelocity.set(0, 0, 0);
  const { velocity, direction, round } = gun.launch();
  expect(velocity.x - direction.x * round.velocity).toBeCloseTo(9);
});

test('supplies double the damage and hurry the loader; the heavy shot has a clock of its own', () => {
  const { gun, player, shots, loadout } = armedTank();
  loadout.ammo = 'buck';
  player.doubleT = 5;
  gun.fire();
  Object.assign(player, { doubleT: 0, rapidT: 5 });
  gun.fire(true);
  expect(shots.map(({ dmg }) => dmg)).toEqual([28, 28, 28, 28, 28, 28, 28, 220]);
  expect(new Set(shots.slice(0, 7).map(({ v }) => v.x)).size, 'the pellets fan out').toBe(7);
  expect(player.reload).toBeCloseTo(2.4);
  expect([player.heavy, player.heavyMax]).toEqual([expect.closeTo(9 * 0.55), player.heavy]);
});

test('with the air full of charges the gun only flashes, which gives the tank away, and needs no loading', () => {
  const { gun, player, shots, loadout, messages, protection } = armedTank();
  player.elev = 0.78;
  loadout.ammo = 'cluster';
  for (let shot = 0; shot < 14; shot++) {
    player.reload = 0;
    protection.arm(5);
    gun.fire();
  }
  expect(shots).toHaveLength(13);
  expect(protection.remaining).toBe(0);
  expect(player.reload).toBe(0);
  expect(messages).toEqual(['ДАЙ ЗАРЯДАМ ПРИЗЕМЛИТЬСЯ']);
});
