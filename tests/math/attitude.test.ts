import { Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { attitudeOf } from '../../src/math/attitude';

test.each([
  { where: 'on the level', up: [0, 1, 0] },
  { where: 'on a slope', up: [0.6, 0.8, 0] },
  { where: 'under a planet', up: [0, -1, 0] },
] as const)('a model $where stands upright and looks its way', ({ up }) => {
  const [above, way] = [new Vector3(...up), new Vector3(0.6, 0, 0.8)];
  const attitude = attitudeOf(above, way, new Quaternion());
  expect(new Vector3(0, 1, 0).applyQuaternion(attitude).distanceTo(above)).toBeCloseTo(0);
  const looks = new Vector3(0, 0, 1).applyQuaternion(attitude);
  expect(looks.distanceTo(way.projectOnPlane(above).normalize())).toBeCloseTo(0);
});
