import { Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { areCloserThan, copyRotation, toQuadruple } from '../../src/math/vectors';

test('what is closer than so many metres is told by the way through space', () => {
  const [from, to] = [
    { x: 10, y: -4, z: 2 },
    { x: 13, y: 0, z: 14 },
  ];
  expect([12.9, 13.1].map((reach) => areCloserThan(from, to, reach))).toEqual([false, true]);
});

test('a turn is the same turn in either of its notations', () => {
  const turn = new Quaternion(0.1, 0.2, 0.3, 0.9).normalize();
  const ahead = new Vector3(0, 0, 1).applyQuaternion(turn);
  for (const source of [turn, toQuadruple(turn)]) {
    expect(new Vector3(0, 0, 1).applyQuaternion(copyRotation(source, new Quaternion())).distanceTo(ahead)).toBeCloseTo(
      0,
    );
  }
});
