import { Box3, BoxGeometry, Group, Mesh, MeshBasicMaterial, Object3D, Scene, Vector3 } from 'three';
import { expect, test } from 'vitest';
import {
  addDetailBox,
  addDetailStrut,
  bakeDetails,
  captureDetails,
  detailCount,
  disposeDetails,
  restoreDetails,
} from '../../src/models/details/detail-boxes';
import { markTankDetail, showDetailsWithin } from '../../src/models/details/detail-nodes';
import { FittingsBatch } from '../../src/models/details/fittings-batch';
import { GraphicsCard } from '../play/graphics-card';

function unitMesh(scale: [number, number, number] = [1, 1, 1], position: [number, number, number] = [0, 0, 0]): Mesh {
  const mesh = new Mesh(new BoxGeometry(), new MeshBasicMaterial());
  mesh.scale.fromArray(scale);
  mesh.position.fromArray(position);
  return mesh;
}

function bounds(object: Object3D): number[][] {
  object.updateWorldMatrix(true, true);
  const box = new Box3().setFromObject(object, true);
  return [box.min, box.max].map((end) => end.toArray().map((value) => Math.round(value * 1000) / 1000 + 0));
}

test('a detail keeps its metric size and place whatever the size of its mesh', () => {
  const mesh = unitMesh([2, 1, 4]);
  addDetailBox(mesh, 0xff0000, [1, 1, 1], [0, 0.5, 2]);
  const baked = bakeDetails(mesh) as Mesh;
  expect(bounds(baked)).toEqual([
    [-0.5, 0, 1.5],
    [0.5, 1, 2.5],
  ]);
  expect(bakeDetails(mesh)).toBe(baked);
  expect(baked.name).toBe('attached-details');

  const strutted = unitMesh([3, 2, 1]);
  addDetailStrut(strutted, 'white', [0, 0, 0], [3, 0, 0], 0.2);
  expect(bounds(bakeDetails(strutted) as Mesh)).toEqual([
    [0, -0.1, -0.1],
    [3, 0.1, 0.1],
  ]);
});

test('boxes without a volume and owners without a size are skipped', () => {
  const mesh = unitMesh();
  addDetailBox(mesh, 0, [1, 0, 1], [0, 0, 0]);
  addDetailStrut(mesh, 0, [1, 1, 1], [1, 1, 1]);
  const flat = unitMesh([1, 0, 1]);
  addDetailBox(flat, 0, [1, 1, 1], [0, 0, 0]);
  expect([detailCount(mesh), detailCount(flat), bakeDetails(mesh)]).toEqual([0, 0, undefined]);
  expect(new FittingsBatch(new Group(), [mesh, flat]).state()).toEqual({ boxes: 0, visible: 0, owners: 0, draws: 0 });
});

test('captured details come back on a new mesh only, which takes no others', () => {
  const mesh = unitMesh([2, 2, 2]);
  addDetailBox(mesh, 0x336699, [0.5, 0.5, 0.5], [1, 0, 0], [0, 0.3, 0]);
  const captured = captureDetails(mesh);
  const copy = restoreDetails(unitMesh([2, 2, 2]), JSON.parse(JSON.stringify(captured)));
  addDetailBox(copy, 0, [1, 1, 1], [0, 0, 0]);
  expect(captureDetails(copy)).toEqual(captured);
  expect(() => restoreDetails(mesh, captured)).toThrow('Captured details can only be restored on a new mesh');
});

test("a structure's batch follows its parts, and a part that leaves takes its boxes along", () => {
  const group = new Group();
  const parts = [unitMesh([1, 1, 1], [5, 0, 0]), unitMesh([1, 1, 1], [-5, 0, 0])];
  for (const part of parts) {
    addDetailBox(part, 0x808080, [1, 1, 1], [0, 1, 0]);
    group.add(part);
  }
  const batch = new FittingsBatch(group, parts);
  const boxX = (index: number) => batch.mesh?.instanceMatrix.array[index * 16 + 12];
  expect([boxX(0), boxX(1)]).toEqual([5, -5]);

  const card = new GraphicsCard(1);
  card.draw(group);
  const [first, second] = parts as [Mesh, Mesh];
  first.position.x = 7;
  batch.refresh(first);
  expect(boxX(0)).toBe(7);
  card.draw(group);

  batch.release(second);
  card.draw(group);
  expect([...card.outdated]).toEqual([]);
  expect(batch.mesh?.instanceMatrix.array.slice(16, 28)).toEqual(new Float32Array(12));
  expect(second.children.map((child) => child.name)).toEqual(['attached-details']);
  expect(batch.state()).toEqual({ boxes: 2, visible: 2, owners: 1, draws: 1 });

  let freed = 0;
  (second.children[0] as Mesh).geometry.addEventListener('dispose', () => freed++);
  disposeDetails(second);
  expect(freed).toBe(1);
});

test('from afar a structure leaves out its thin boxes, and they still follow their parts', () => {
  const group = new Group();
  const [thin, broad] = [0.1, 1].map((breadth) => {
    const part = unitMesh([1, 1, 1], [10 * breadth, 0, 0]);
    addDetailBox(part, 0, [breadth, 3, breadth], [0, 0, 0]);
    group.add(part);
    return part;
  }) as [Mesh, Mesh];
  const batch = new FittingsBatch(group, [thin, broad]);
  const card = new GraphicsCard(1);
  card.draw(group);
  const visible = (breadth: number) => {
    batch.showDownTo(breadth);
    card.draw(group);
    return batch.state().visible;
  };
  expect([0.5, 2, 0.05].map(visible)).toEqual([1, 0, 2]);
  expect([...card.outdated]).toEqual([]);
  broad.position.x = 7;
  batch.refresh(broad);
  const boxX = (index: number) => batch.mesh!.instanceMatrix.array[index * 16 + 12];
  expect([boxX(0), boxX(1)]).toEqual([7, 1]);
});

test('a batch over a world drops hidden owners at the next flush', () => {
  const scene = new Scene();
  const props = [1, 2, 3].map((boxes) => {
    const holder = new Group();
    holder.position.x = boxes * 10;
    const mesh = unitMesh();
    for (let box = 0; box < boxes; box++) addDetailBox(mesh, 0xffffff, [1, 1, 1], [0, box, 0]);
    scene.add(holder.add(mesh));
    return mesh;
  });
  const batch = new FittingsBatch(scene, props, { world: true });
  const drawnAt = () =>
    Array.from({ length: batch.state().visible }, (_, i) => batch.mesh?.instanceMatrix.array[i * 16 + 12]);
  expect(drawnAt()).toEqual([10, 20, 20, 30, 30, 30]);
  batch.show(props[1]!, false);
  expect(batch.state().visible).toBe(6);
  batch.flush();
  expect(drawnAt()).toEqual([10, 30, 30, 30]);
});

test('details show within the range of the model, and only under the given root', () => {
  const scene = new Scene();
  const [near, far, elsewhere] = [20, 100, 20].map((x) => {
    const mesh = unitMesh([1, 1, 1], [x, 0, 0]);
    addDetailBox(mesh, 0, [1, 1, 1], [0, 1, 0]);
    return mesh;
  }) as [Mesh, Mesh, Mesh];
  const hatch = new Object3D();
  markTankDetail(hatch);
  scene.add(near.add(hatch), far);
  const nodes = [bakeDetails(near), hatch, bakeDetails(far), bakeDetails(elsewhere)];
  scene.updateMatrixWorld();
  const shown = (range: number) => {
    showDetailsWithin(scene, new Vector3(), range);
    return nodes.map((node) => node?.visible);
  };
  expect(shown(50)).toEqual([true, true, false, true]);
  expect(shown(0)).toEqual([false, false, false, true]);
});
