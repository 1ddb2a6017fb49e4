import { BoxGeometry, Group, Mesh, MeshBasicMaterial } from 'three';
import { expect, test } from 'vitest';
import type { Triple } from '../../src/math/vectors';
import { captureDetails, detailCount } from '../../src/models/details/detail-boxes';
import { decorateStructure } from '../../src/models/details/structure-details';
import { decorateRoadVehicle } from '../../src/models/details/vehicle-details';

const plainPart = (size: Triple): Mesh => {
  const mesh = new Mesh(new BoxGeometry(), new MeshBasicMaterial({ color: 0x888888 }));
  mesh.scale.fromArray(size);
  return mesh;
};

const decorated = (tag: string, size: Triple, kind = 'structure') => {
  const m = plainPart(size);
  const batch = decorateStructure({ g: new Group().add(m), kind, parts: new Map([[0, { m, tag }]]) });
  expect(batch.count).toBe(detailCount(m));
  return m;
};

test.each<[string, Triple, number]>([
  ['column', [1, 9, 1], 2 + 8 + 2],
  ['column', [1, 2, 1], 0],
  ['window', [7, 1, 0.1], 3 + 2],
  ['window', [0.1, 1, 2], 2],
  ['deck', [2, 0.2, 3], 0],
  ['hatch', [3, 0.2, 3], 4 + 1 + 2],
  ['tank', [0.6, 3, 0.6], 0],
  ['tank', [3, 3, 3], 16 + 2],
  ['roof', [5, 0.2, 10], 6 + 2],
  ['roof', [5, 0.2, 20], 9 + 2],
  ['parking', [5, 5, 5], 0],
])('a %s of %j shows %i boxes', (tag, size, boxes) => {
  expect(detailCount(decorated(tag, size))).toBe(boxes);
});

test("the rings of a nose follow its taper, and a fence's panel is of boards", () => {
  const reachOfRing = (box: number) => {
    const { matrix } = captureDetails(decorated('nose', [2, 4, 2]))[box] as { matrix: readonly number[] };
    return Math.hypot(matrix[12]!, matrix[14]!);
  };
  expect([reachOfRing(0), reachOfRing(8)]).toEqual([expect.closeTo(0.4), expect.closeTo(0.1)]);
  const panel: Triple = [4.7, 1.55, 0.25];
  expect(captureDetails(decorated('panel', panel, 'domino-fence'))).not.toEqual(
    captureDetails(decorated('panel', panel)),
  );
});

test('road vehicles are trimmed by the place and the size of their pieces', () => {
  const chassis = plainPart([3, 0.4, 8]);
  decorateRoadVehicle([chassis], 'truck');
  expect(detailCount(chassis)).toBe(0);

  const pieces = [chassis, plainPart([3, 2, 3]), plainPart([1.5, 1.35, 1.5]), plainPart([0.2, 1, 7])];
  decorateRoadVehicle(pieces, 'truck');
  expect(pieces.map((piece) => detailCount(piece) > 0)).toEqual([false, true, true, true]);
});

test('the corner of a house has its collars, but no ladder', () => {
  expect(detailCount(decorated('column', [0.42, 9.6, 0.42], 'house'))).toBe(2);
});
