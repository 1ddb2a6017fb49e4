import { Body, Vec3 } from 'cannon-es';
import { Group, Quaternion } from 'three';
import { expect, test } from 'vitest';
import type { PlayerRecord } from '../../../src/engine/contracts/player-record';
import { DrawnTank } from '../../../src/engine/rendering/drawn-tank';

test('the tank is drawn as its hull lay a moment ago', () => {
  const chassis = new Body({ mass: 1, position: new Vec3(3, 1.8, 0), velocity: new Vec3(6, 0, 0) });
  chassis.quaternion.setFromEuler(0, 1, 0);
  chassis.angularVelocity.set(0, 0.6, 0);
  const g = new Group();
  const drawn = new DrawnTank({ t: { g } } as unknown as PlayerRecord, () => chassis);
  for (let frame = 0; frame < 3; frame++) drawn.pose(1 / 60);
  expect(g.quaternion.angleTo(new Quaternion(0, Math.sin(0.495), 0, Math.cos(0.495)))).toBeLessThan(1e-3);
  expect(g.position.x).toBeCloseTo(2.9);
});
