import { Box3, Group, Mesh, type Object3D, Raycaster, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { type CellCreatureKind, createCellCreature } from '../../../src/worlds/cell-creatures';
import { RIG_GEOMETRIES } from '../../../src/worlds/cell-creatures/rigs/rig-meshes';

const KINDS = ['driller', 'macrophage', 'guard'] as const;
const slope = (x: number, z: number) => 0.2 * x - 0.1 * z;

function shapeOf(root: Object3D): number[] {
  const numbers: number[] = [];
  root.traverse((node) => {
    numbers.push(...node.matrixWorld.elements);
    if (node instanceof Mesh) numbers.push(...node.geometry.attributes.position.array);
  });
  return numbers.map((value) => Math.round(value * 1e6) + 0);
}

test.each(KINDS)('a %s moves in its attack, and a full recovery is its rest shape again', (kind) => {
  const rig = createCellCreature(kind);
  const rest = shapeOf(rig.root);
  expect(shapeOf(rig.animate(3).root)).not.toEqual(rest);
  expect(rig.state()).toMatchObject({ kind, phase: 'Атака', time: 3 });
  expect(shapeOf(rig.animate(20).root)).toEqual(rest);
  const { revision } = rig.pose({});
  expect(rig.pose({ time: 5 }).revision).toBe(revision);
});

test.each(KINDS)('all parts of a %s keep together, on both sides alike', (kind) => {
  const rig = createCellCreature(kind);
  for (const attack of [0, 1]) {
    rig.pose({ prepare: attack, attack });
    const { min, max } = new Box3().setFromObject(rig.root);
    expect(Math.abs(max.x + min.x)).toBeLessThan(0.3);
    expect(Math.max(...max.sub(min))).toBeLessThan(8);
  }
});

test.each(KINDS)('the weak point of a %s is seen from most sides', (kind) => {
  const { root, weakPoint } = createCellCreature(kind);
  const place = weakPoint.getWorldPosition(new Vector3());
  const free = Array.from({ length: 24 }, (_, turn) => {
    const way = new Vector3(Math.cos(turn), 0.2 + 0.1 * (turn % 4), Math.sin(turn)).normalize();
    const solid = new Raycaster(place.clone().addScaledVector(way, 20), way.negate())
      .intersectObject(root)
      .filter(({ object }) => object instanceof Mesh && !object.material.transparent);
    return solid[0]?.object === weakPoint;
  });
  expect(free.filter(Boolean).length).toBeGreaterThan(12);
});

test('an unknown kind is refused', () => {
  expect(() => createCellCreature('toString' as CellCreatureKind)).toThrow('Unknown cell creature: toString');
});

test("a driller's legs join its hips to its feet", () => {
  const { puppet, supportMeshes } = createCellCreature('driller').pose({ prepare: 1 });
  const ends = puppet.children.flatMap((limb) =>
    [-0.5, 0.5].map((end) => new Vector3(0, end, 0).applyMatrix4(limb.matrixWorld)),
  );
  for (const pad of supportMeshes) {
    const foot = pad.getWorldPosition(new Vector3());
    expect(ends.filter((end) => end.distanceTo(foot) < 0.01)).toHaveLength(1);
  }
});

test('a driller keeps its feet on a slope through its poses', () => {
  const rig = createCellCreature('driller');
  rig.root.scale.setScalar(2.7);
  rig.ground(slope).pose({ prepare: 1, attack: 1 });
  expect(rig.sampleSupport(slope).minGap).toBeCloseTo(0.02);
  expect(rig.sampleSupport((x, z) => slope(x, z) + 1).minGap).toBeCloseTo(-0.98);
});

test.each([
  ['macrophage', 0.025],
  ['guard', 0.85],
] as const)('a %s is fitted %f m above a slope', (kind, clearance) => {
  const rig = createCellCreature(kind).pose({ prepare: 0.6 });
  rig.fitSurface(slope, clearance);
  expect(rig.sampleSupport(slope).minGap).toBeCloseTo(clearance);
});

test("a pseudopod's faces look the way of its normals, and its hands close", () => {
  const rig = createCellCreature('macrophage').pose({ prepare: 1, attack: 1 });
  expect(rig.metrics().captureGap).toBeCloseTo(0.92);
  const { geometry } = rig.root.getObjectByName('pseudopod-left') as Mesh;
  const normal = (of: typeof geometry) => new Vector3().fromBufferAttribute(of.getAttribute('normal'), 100);
  const byFaces = geometry.clone();
  byFaces.computeVertexNormals();
  expect(normal(geometry).dot(normal(byFaces))).toBeGreaterThan(0.9);
});

test('a disposed rig is gone, and frees what is its own and nothing shared', () => {
  const rig = createCellCreature('driller');
  const [shared, own] = [vi.fn(), vi.fn()];
  for (const geometry of Object.values(RIG_GEOMETRIES)) geometry.addEventListener('dispose', shared);
  rig.weakPoint.geometry.addEventListener('dispose', own);
  const lair = new Group().add(rig.root);
  rig.dispose();
  expect([shared.mock.calls.length, own.mock.calls.length, lair.children.length]).toEqual([0, 1, 0]);
});
