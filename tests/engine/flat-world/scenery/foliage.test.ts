import {
  Color,
  DirectionalLight,
  HemisphereLight,
  type InstancedMesh,
  Matrix4,
  Mesh,
  MeshLambertMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  type Scene,
  Texture,
  Vector3,
  Vector4,
} from 'three';
import { expect, test } from 'vitest';
import { Foliage } from '../../../../src/engine/flat-world/scenery/foliage';
import { ForestBatcher } from '../../../../src/engine/flat-world/scenery/forest-batcher';
import { TREE_SPECIES, type TreeSpecies } from '../../../../src/engine/flat-world/scenery/tree-species';
import { buildChainTree } from '../../../../src/engine/structures/buildings/chain-tree';
import { GraphicsCard } from '../../../play/graphics-card';
import { FrameDrawer } from '../../../play/software-gl/frame-drawer';
import { woodland } from './woodland';

test.each([0, 2] as const)('trees of all kinds stand in their leaves, at quality level %i', async (level) => {
  const { plant, ...yard } = woodland();
  const scene = yard.scene as Scene;
  const foliage = new Foliage(scene, [], { items: [] }, { level });
  const trees = (Object.keys(TREE_SPECIES) as TreeSpecies[]).map((species, index) =>
    plant(10 * ((index % 5) - 2), 12 * Math.floor(index / 5), false, { species, random: () => 0.5 }),
  );
  new ForestBatcher(scene, trees, { lookOf: (form) => foliage.lookOf(form) }).update(new Vector3());
  foliage.update(0);
  const ground = new Mesh(new PlaneGeometry(200, 200).rotateX(-Math.PI / 2), new MeshLambertMaterial());
  ground.receiveShadow = true;
  const sun = new DirectionalLight(0xffffff, 2.5);
  sun.position.set(-20, 30, 24);
  sun.castShadow = true;
  Object.assign(sun.shadow.camera, { left: -35, right: 35, top: 35, bottom: -35 });
  scene.add(ground, sun, new HemisphereLight(0xffffff, 0x888888, 1));
  const camera = new PerspectiveCamera(30, 120 / 56, 1, 200);
  camera.position.set(0, 22, 44);
  camera.lookAt(0, 6, 6);
  camera.updateMatrixWorld();
  const drawer = new FrameDrawer();
  await drawer.expectFrame(`trees-${level}`, scene, camera, 3);

  // Right before the camera the oak's crown thins out, and the ground beyond it is seen.
  camera.position.set(-10, 8, 8);
  camera.lookAt(-10, 4, -8);
  camera.updateMatrixWorld();
  await drawer.expectFrame(`crown-before-the-eye-${level}`, scene, camera, 3);
});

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
  // Leaves, not only the crown's core.
  expect(crowns.geometry.drawRange.count).toBeGreaterThan(500);
  const place = new Vector3().setFromMatrixPosition(crowns.getMatrixAt(0, new Matrix4()));
  expect(place.distanceTo(tree.renderParts[1]!.getWorldPosition(new Vector3()))).toBeLessThan(1e-4);
  const green = (tree.renderParts[1]!.material as MeshLambertMaterial).color.getHexString();
  expect([0, 1, 2, 3].map((crown) => crowns.getColorAt(crown, new Color()).getHexString())).toContain(green);

  // They fall with it.
  const card = new GraphicsCard(1);
  card.draw(scene);
  tree.update(0.3);
  drawn();
  card.draw(scene);
  expect([...card.outdated]).toEqual([]);

  tree.shatter();
  debris.items = tree.renderParts.map((m) => ({ m, baseScale: m.scale }));
  expect(drawn().map(({ count }) => count)).toEqual([4]);
  debris.items = [];
  expect(drawn()).toEqual([]);
});

test.each([
  ['pine', 3],
  ['topiary', 3],
  ['baobab', 2],
] as const)("a chain site's %s has leaves while it stands and after it has fallen", (species, crowns) => {
  const { context, scene } = woodland();
  const tree = buildChainTree(context, { x: 0, y: 0, z: 0 }, 0, 0, species);
  const foliage = new Foliage(scene, [], { items: [] }, { level: 2 });
  foliage.coverChainTrees([tree]);
  const drawn = (): number[] => {
    foliage.update(0);
    const leafy = scene.children.filter(({ name, visible }) => name === 'loose-foliage' && visible);
    return leafy.map((mesh) => (mesh as InstancedMesh).count);
  };
  expect(drawn()).toEqual([crowns]);
  // Its shader takes leaves with much blue in them for frosted ones.
  for (const mesh of scene.children.filter(({ name, visible }) => name === 'loose-foliage' && visible)) {
    for (let crown = 0; crown < crowns; crown++)
      expect((mesh as InstancedMesh).instanceColor!.getZ(crown)).toBeLessThan(0.25);
  }
  const fallen = tree.release(tree.trunk)!;
  expect(drawn()).toEqual([crowns]);
  fallen.m.removeFromParent();
  expect(drawn()).toEqual([]);
});
