import { expect, test } from 'vitest';
import { BuiltGround } from '../../../../src/engine/flat-world/scenery/built-ground';
import { buildHouse } from '../../../../src/engine/structures/buildings/house-builder';
import { structureYard } from '../../structures/structure-yard';

test('a house covers all of its floor, however it is turned, and not much more', () => {
  const { context } = structureYard();
  const built = new BuiltGround(100, 100, () => 0);
  built.add(buildHouse(context, { x: 20, y: 0, z: -30, yaw: Math.PI / 4, width: 8, depth: 16, floors: 1 }));
  for (let along = -8; along <= 8; along += 0.5) {
    const [x, z] = [20 + along * Math.SQRT1_2, -30 + along * Math.SQRT1_2];
    expect(built.isBuilt(x, z)).toBe(true);
  }
  expect([built.isBuilt(27, -37), built.isBuilt(30, -30), built.isBuilt(-60, 40)]).toEqual([false, false, false]);
});
