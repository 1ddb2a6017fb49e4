import { type Object3D, Scene, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { BurntWrecks } from '../../../../src/engine/combat/enemies/burnt-wrecks';
import { UP } from '../../../../src/math/axes';

test('a burnt hull sinks into the crater under it and leans with its slope', () => {
  const slope = new Vector3(0.3, 1, 0).normalize();
  const hulls: Object3D[] = [];
  const wrecks = new BurntWrecks(new Scene(), hulls, {
    heightWithDeck: (_x, z) => 8 + z,
    terrainNormal: (x, _z, out = new Vector3()) => out.copy(x === 4 ? slope : UP),
  });
  wrecks.leave({ x: 4, y: 10, z: 0 }, 0.7);
  for (let step = 0; step < 120; step++) wrecks.update(1 / 60);
  const { position, quaternion } = hulls[0]!;
  expect(position.y).toBeCloseTo(9.2);
  expect(new Vector3(0, 1, 0).applyQuaternion(quaternion).distanceTo(slope)).toBeLessThan(0.01);
  const { x, z } = new Vector3(0, 0, 1).applyQuaternion(quaternion);
  expect(Math.atan2(x, z)).toBeCloseTo(0.7, 1);
});
