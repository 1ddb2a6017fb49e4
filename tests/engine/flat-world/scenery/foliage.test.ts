import { type InstancedMesh, Matrix4, type Mesh, Texture, Vector3, Vector4 } from 'three';
import { expect, test } from 'vitest';
import { Foliage } from '../../../../src/engine/flat-world/scenery/foliage';
import { woodland } from './woodland';

test('a tree keeps its leaves on its way down, and its pieces keep them on the ground', () => {
  const { plant, scene } = woodland();
  const tree = plant(0, 0, false, { species: 'oak', random: () => 0.5 });
  const debris = { items: [] as { m: Mesh; baseScale: Vector3 }[] };
  const foliage = new Foliage(scene, [tree], debris, { level: 2 }, { form: new Texture(), frame: new Vector4() });
  const drawn = (): InstancedMesh[] => {
    foliage.update(0);
    return scene.children.filter(({ name, visible }) => name === 'loose-foliage' && visible) as InstancedMesh[];
  };
  expect(drawn()).toEqual([]);

  tree.fall(new Vector3(1, 0, 0));
  tree.update(0.3);
  const [crowns] = drawn() as [InstancedMesh];
  expect(crowns.count).toBe(4);
  const place = new Vector3().setFromMatrixPosition(crowns.getMatrixAt(0, new Matrix4()));
  expect(place.distanceTo(tree.renderParts[1]!.getWorldPosition(new Vector3()))).toBeLessThan(1e-4);

  tree.shatter();
  debris.items = tree.renderParts.map((m) => ({ m, baseScale: m.scale }));
  expect(drawn().map(({ count }) => count)).toEqual([4]);
  debris.items = [];
  expect(drawn()).toEqual([]);
});
