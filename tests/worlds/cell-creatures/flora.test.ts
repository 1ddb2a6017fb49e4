import { Group, type InstancedMesh, Matrix4, PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { SightGap } from '../../../src/engine/library';
import {
  cellRandom,
  cellSeedHash,
  createMembraneArt,
  membraneArtId,
  type NativeColliderPart,
} from '../../../src/worlds/cell-creatures';
import { DrawnFlora } from '../../../src/worlds/cell-creatures/flora/drawn-flora';

const bounds = { minU: -50, maxU: 50, minV: -50, maxV: 50 };
const normal = new Vector3(1, 2, 0);
const sample = (u: number, v: number) => ({ position: new Vector3(u, 0, v), normal });
const grow = (options = {}) => createMembraneArt({ scene: new Group(), sample, bounds, count: 100, ...options });
const idsOf = (art: ReturnType<typeof grow>) => art.getEntries().map(({ id }) => id);
const frame = {
  position: new Vector3(1.5, -2, 0.25),
  normal: new Vector3(0, 1, 0),
  variant: 2,
  scale: 2,
  yaw: 0,
  seed: 123,
};

test('seeds and ids', () => {
  expect([cellRandom(0)(), cellRandom(1)()]).toEqual([1015568748 / 2 ** 32, 1015568748 / 2 ** 32]);
  expect(cellSeedHash(1, 2, 3)).toBe(4072135337);
  expect(membraneArtId(frame)).toBe('membrane-2-123-1.500:-2.000:0.250');
});

test('a driveway takes growths away and moves no other', () => {
  const all = grow();
  const some = grow({ isDriveway: (u: number) => u < 0 });
  expect(all.state()).toMatchObject({
    placements: 100,
    particles: 100,
    drawCalls: 17,
    minNormalAlignment: expect.closeTo(1),
  });
  expect(some.state()).toMatchObject({ placements: 50, excluded: 50 });
  expect(idsOf(all)).toEqual(expect.arrayContaining(idsOf(some)));
});

test('ready frames need no sampler, and there may be none', () => {
  const scene = new Group();
  const [fork, entry] = createMembraneArt({ scene, entries: [frame, { ...frame, variant: 0 }] }).getEntries();
  expect(entry).toMatchObject({ kind: 'membrane-hook', height: 11.2, radius: 3.6, bindings: { length: 4 } });
  for (const { geometry } of [...entry!.bindings, ...fork!.bindings]) {
    const parts: NativeColliderPart[] = geometry.userData.nativeColliderParts;
    expect(new Set(parts.flatMap(({ indices }) => indices)).size).toBe(geometry.getAttribute('position').count);
  }
  expect(createMembraneArt({ scene, entries: [] }).state()).toMatchObject({ drawCalls: 0, types: { length: 5 } });
});

test('an id added to the held set vanishes at the next update', () => {
  const destroyedIds = new Set(['unknown']);
  const art = grow({ destroyedIds });
  const { id, bindings } = art.getEntries()[7]!;
  destroyedIds.add(id);
  art.update(1);
  const matrix = new Matrix4();
  for (const { mesh, index } of bindings) {
    mesh.getMatrixAt(index, matrix);
    expect(matrix.getMaxScaleOnAxis()).toBe(0);
  }
});

test('a growth between the camera and the tank leaves the picture until the way is free', () => {
  const places = [new Vector3(0, 0, 12), new Vector3(0, 0, -12)];
  const art = createMembraneArt({
    scene: new Group(),
    particles: false,
    entries: places.map((position) => ({ ...frame, position })),
  });
  const flora = new DrawnFlora(art);
  const gap = new SightGap(flora.growths, flora);
  const camera = new PerspectiveCamera(62, 2);
  camera.position.set(0, 8, 24);
  camera.lookAt(0, 0, 0);
  camera.updateMatrixWorld();
  const drawnAfter = (dt: number, tank?: Vector3): number => {
    gap.open(dt, camera.position, tank);
    flora.update(camera, 1);
    const counts = art.root.children.filter(({ visible }) => visible).map((mesh) => (mesh as InstancedMesh).count);
    return counts.reduce((sum, count) => sum + count, 0) / art.getEntries()[0]!.bindings.length;
  };
  const tank = new Vector3();
  expect([drawnAfter(0.1, tank), drawnAfter(0.1, tank), drawnAfter(0.1)]).toEqual([2, 1, 2]);
});

test('a growth is drawn as long as any of it is in the picture', () => {
  const art = createMembraneArt({ scene: new Group(), particles: false, entries: [frame] });
  const flora = new DrawnFlora(art);
  const camera = new PerspectiveCamera(62, 1);
  // Its foot lies below the lower edge.
  camera.position.set(frame.position.x, 10, frame.position.z + 10);
  camera.lookAt(frame.position.x, 9, frame.position.z);
  camera.updateMatrixWorld();
  flora.update(camera, 1);
  expect(art.root.children.some((mesh) => mesh.visible && (mesh as InstancedMesh).count > 0)).toBe(true);
});

test('a growth has its full form near by, and fewer triangles far away', () => {
  const art = createMembraneArt({ scene: new Group(), particles: false, entries: [frame] });
  const flora = new DrawnFlora(art);
  const camera = new PerspectiveCamera(62, 2);
  const cornersFrom = (away: number): number => {
    camera.position.set(1.5, 0, away);
    camera.lookAt(frame.position);
    camera.updateMatrixWorld();
    flora.update(camera, 1);
    const drawn = art.root.children.filter(({ visible }) => visible) as InstancedMesh[];
    return drawn.reduce((sum, { count, geometry }) => sum + count * geometry.index!.count, 0);
  };
  expect(cornersFrom(20)).toBeGreaterThan(2 * cornersFrom(200));
});

test.each([
  [{ scene: undefined }, 'Membrane art needs a scene/group'],
  [{ sample: () => ({ normal }) }, 'Membrane art requires position and normal'],
  [{ sample: () => ({ position: normal, normal: new Vector3() }) }, 'Invalid membrane art surface frame'],
])('misuse is thrown: %#', (options, text) => {
  expect(() => grow(options)).toThrow(text);
});
