import { Frustum, type InstancedMesh, Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { BuildingView } from '../../../../src/engine/flat-world/scenery/building-view';
import { buildTower } from '../../../../src/engine/structures/buildings/tower-builder';
import { structureYard } from '../../structures/structure-yard';

type Tower = ReturnType<typeof buildTower>;

test('untouched buildings are drawn together, and each by itself once something happens to it', () => {
  const { scene, context } = structureYard();
  const towers = [0, 50, 100, 150].map((x) => buildTower(context, { x, y: 0, z: 0 }));
  const [hit, moved, spared, turned] = towers as [Tower, Tower, Tower, Tower];
  const parts = hit.parts.size;
  const view = new BuildingView(scene, towers);
  const batches = scene.children.filter((child) => (child as InstancedMesh).isInstancedMesh) as InstancedMesh[];
  const drawn = () => batches.filter(({ receiveShadow }) => receiveShadow).reduce((sum, { count }) => sum + count, 0);
  const drawsItself = ({ g }: typeof hit) => g.children.some(({ visible }) => visible);
  expect([drawn(), towers.map(drawsItself)]).toEqual([4 * parts, [false, false, false, false]]);

  // Only its cabinet goes.
  hit.blast(new Vector3(-6, 1, 0), 2, 900);
  moved.moveTo({ x: 50, y: 5, z: 0 }, new Quaternion());
  turned.movePart(0, new Vector3(0, 9, 0), new Quaternion());
  expect(towers.map(drawsItself)).toEqual([true, true, false, true]);
  expect([hit.alive, hit.parts.size]).toEqual([true, parts - 2]);
  // Rounds still meet the one that is drawn by others.
  expect(spared.hitCheck(new Vector3(97.5, 1.2, -2.5))).toBe(true);
  // These planes see everything east of x = 0.
  view.update(new Vector3(), { view: new Frustum(), shadow: new Frustum() });
  expect(drawn()).toBe(parts);
});
