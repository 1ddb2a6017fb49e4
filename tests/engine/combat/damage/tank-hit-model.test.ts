import { BoxGeometry, Mesh, Vector3 } from 'three';
import { expect, test } from 'vitest';
import {
  combatFactors,
  combatSnapshot,
  combatState,
  damageSmokePoints,
  repairModules,
  stepModuleRepair,
} from '../../../../src/engine/combat/damage/tank-combat';
import { resolveTankHit } from '../../../../src/engine/combat/damage/tank-hit-model';
import { tankMeshContact } from '../../../../src/engine/combat/damage/tank-mesh-contact';
import type { TankHitInput } from '../../../../src/engine/contracts/tank-hit';
import { boxTank } from '../box-tank';

/** A round that strikes the middle of a plate, `angle` degrees off its normal. */
function strike(plate: 'front' | 'side' | 'rear' | 'roof', angle: number, ammo: string, speed = 65): TankHitInput {
  const normals = { front: [0, 0, 1], side: [1, 0, 0], rear: [0, 0, -1], roof: [0, 1, 0] } as const;
  const points = { front: [0, 1.8, 3.4], side: [2.25, 1.8, 0], rear: [0, 1.8, -3.4], roof: [0, 2.55, 0] } as const;
  const normal = new Vector3(...normals[plate]);
  const slant = new Vector3(...(plate === 'side' ? ([0, 0, 1] as const) : ([1, 0, 0] as const)));
  const turn = (angle * Math.PI) / 180;
  const velocity = slant.multiplyScalar(Math.sin(turn)).addScaledVector(normal, -Math.cos(turn)).multiplyScalar(speed);
  return { damage: 100, source: 'direct', point: [...points[plate]], normal, velocity, ammo };
}

test.each([
  { model: 'worker', plate: 'front', angle: 0, ammo: 'ap', status: 'penetration', damage: 80.3, effective: 62 },
  { model: 'worker', plate: 'side', angle: 45, ammo: 'ap', status: 'penetration', damage: 110 },
  { model: 'worker', plate: 'front', angle: 75, ammo: 'ap', status: 'ricochet', damage: 0 },
  { model: 'worker', plate: 'front', angle: 75, ammo: 'ap', speed: 15, status: 'blocked', damage: 6 },
  { model: 'bunker', plate: 'side', angle: 80, ammo: 'he', status: 'blocked', damage: 32, effective: 266 },
  { model: 'bunker', plate: 'front', angle: 0, ammo: 'dart', status: 'penetration', damage: 80.9 },
  { model: 'scout', plate: 'rear', angle: 0, ammo: 'buck', status: 'penetration', damage: 84.6 },
  { model: 'worker', plate: 'roof', angle: 0, ammo: 'nuclear-laser', status: 'penetration', damage: 104.3 },
] as const)('$ammo, $angle° off the $plate of a $model: $status', (row) => {
  const { model, plate, angle, ammo, status, damage } = row;
  const tank = boxTank(model);
  tank.t.g.position.set(40, 3, -9);
  tank.t.g.rotation.y = 2;
  tank.t.g.updateMatrixWorld();
  const hit = strike(plate, angle, ammo, 'speed' in row ? row.speed : 65);
  const point = tank.t.g.localToWorld(new Vector3(...(hit.point as number[] as [number, number, number])));
  const turn = tank.t.g.quaternion;
  const result = resolveTankHit(tank, {
    ...hit,
    point,
    normal: (hit.normal as Vector3).applyQuaternion(turn),
    velocity: (hit.velocity as Vector3).applyQuaternion(turn),
  });
  expect(result).toMatchObject({ zone: plate, angle, status, damage: expect.closeTo(damage, 0) });
  if ('effective' in row) expect(result.effectiveArmor).toBe(row.effective);
  if (status === 'ricochet') expect(new Vector3(...(result.reflection ?? [])).length()).toBeCloseTo(1);
});

test('rounds that go through reach the modules, and the ammunition goes off once between repairs', () => {
  const tank = boxTank('worker');
  const { modules } = combatState(tank);
  // The engine sits at the back.
  expect(resolveTankHit(boxTank('worker'), strike('front', 0, 'ap')).modules).toEqual([]);
  expect(resolveTankHit(tank, strike('rear', 0, 'ap')).modules).toEqual([{ name: 'engine', before: 100, after: 22 }]);
  expect(combatFactors(tank)).toMatchObject({ drive: expect.closeTo(0.47, 2), turn: 0.61, turret: 1, reload: 1 });

  modules.ammo = 30;
  const cookoff = resolveTankHit(tank, { ...strike('side', 0, 'ap'), damage: 20, hitId: 'a' });
  expect(cookoff).toMatchObject({
    secondaryExplosion: { radius: 6, damage: 24 },
    modules: [{ name: 'ammo', after: 0 }],
  });
  const smoke = [...damageSmokePoints(tank, 0.2), ...damageSmokePoints(tank, 0.05)];
  // The engine sits behind, the shells beside the turret.
  expect(smoke.map(({ module, fire, point: { x, z } }) => [module, fire, x > 1, z < -1])).toEqual([
    ['engine', false, false, true],
    ['ammo', true, true, false],
  ]);
  expect(resolveTankHit(tank, { ...strike('side', 0, 'ap'), hitId: 'a' })).toMatchObject({
    status: 'duplicate',
    damage: 0,
  });
  expect(resolveTankHit(tank, strike('side', 0, 'ap')).secondaryExplosion).toBeUndefined();
  repairModules(tank);
  expect(combatSnapshot(tank)).toMatchObject({ modules: { engine: 100, ammo: 100 }, ammoCookoff: false, repairs: 1 });
});

test('a fuller charge goes through more armour', () => {
  const [weak, strong] = [50, 80].map((speed) => resolveTankHit(boxTank('worker'), strike('front', 0, 'ap', speed)));
  expect(strong!.penetration! / weak!.penetration!).toBeGreaterThan(1.3);
});

test('only direct hits meet the armour, and one without a contact counts in full', () => {
  const tank = boxTank('bunker');
  expect(resolveTankHit(tank, { damage: 40, source: 'blast' })).toMatchObject({ status: 'damage', damage: 40 });
  expect(resolveTankHit(tank, { damage: 40, source: 'direct' })).toMatchObject({ missingContact: true, damage: 40 });
  expect(resolveTankHit(tank, { damage: Number.NaN })).toMatchObject({ damage: 0, source: 'environment' });
});

test('a crew repairs the modules in 5.5 s of standing still, and starts over after a hit', () => {
  const tank = boxTank('worker');
  const repair = (seconds: number, conditions = {}): boolean => {
    let isDone = false;
    for (let step = 0; step < seconds * 60; step++) {
      isDone ||= stepModuleRepair(tank, 1 / 60, { repair: true, ...conditions });
    }
    return isDone;
  };
  combatState(tank).modules.turret = 10;
  expect(repair(8, { speed: 0.8 }) || repair(8, { water: 1.3 }) || repair(8, { grounded: false })).toBe(false);
  expect(repair(5)).toBe(false);
  resolveTankHit(tank, { damage: 1 });
  expect(repair(5)).toBe(false);
  expect(repair(0.6)).toBe(true);
});

test('a segment finds the outer face of a turned tank, and nothing of a dead one', () => {
  const tank = boxTank('worker');
  tank.t.g.position.set(100, 0, 0);
  tank.t.g.rotation.y = Math.PI / 2;
  const hit = tankMeshContact(tank, new Vector3(110, 1.8, 0), new Vector3(100, 1.8, 0));
  expect(hit).toMatchObject({ fraction: expect.closeTo(0.66), normal: { x: expect.closeTo(1) } });
  expect(tankMeshContact(tank, new Vector3(110, 1.8, 0), new Vector3(104, 1.8, 0))).toBeUndefined();
  const shield = new Mesh(new BoxGeometry(5, 5, 0.1));
  shield.position.z = 6;
  tank.t.g.add(shield);
  const { fraction } = tankMeshContact(tank, new Vector3(110, 1.8, 0), new Vector3(100, 1.8, 0))!;
  expect(fraction).toBeCloseTo(0.395);
  shield.visible = false;
  expect(tankMeshContact(tank, new Vector3(110, 1.8, 0), new Vector3(100, 1.8, 0))?.fraction).toBeCloseTo(0.66);
  tank.alive = false;
  expect(tankMeshContact(tank, new Vector3(110, 1.8, 0), new Vector3(100, 1.8, 0))).toBeUndefined();
});
