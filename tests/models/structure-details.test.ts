/*
 * Trims plain boxes as if they were parts of buildings, vehicles, aircraft or cargo, and checks
 * the boxes that are added. Details are first collected on a part, where detailCount and
 * captureDetails can read them; expectTrim then bakes them and compares a picture. Some tests
 * compare pictures and others count boxes, which shows at what sizes trim starts, grows or is left
 * out.
 */
import { BoxGeometry, Group, Mesh, MeshBasicMaterial } from 'three';
import { expect, test } from 'vitest';
import type { Triple } from '../../src/math/vectors';
import { decorateCargo } from '../../src/models/details/cargo-details';
import { addDetailBox, bakeDetails, captureDetails, detailCount } from '../../src/models/details/detail-boxes';
import { decorateStructure } from '../../src/models/details/structure-details';
import { decorateAircraft, decorateRailCar, decorateRoadVehicle } from '../../src/models/details/vehicle-details';
import { expectLook } from '../play/picture';

/**
 * The geometry is a unit cube and the size is held in the scale, so code that needs the size of a
 * part reads mesh.scale.
 */
const plainPart = (size: Triple): Mesh => {
  const mesh = new Mesh(new BoxGeometry(), new MeshBasicMaterial({ color: 0x888888 }));
  mesh.scale.fromArray(size);
  return mesh;
};

const decorated = (tag: string, size: Triple, kind = 'structure') => {
  const m = plainPart(size);
  const batch = decorateStructure({ g: new Group().add(m), kind, parts: new Map([[0, { m, tag }]]) });
  // The batch holds a single part, so its total must equal the count of that part.
  expect(batch.count).toBe(detailCount(m));
  return m;
};

/**
 * Close by: on a whole building most trim is smaller than a letter. Of the parts that carry it only two opposite corners
 * are shown.
 */
async function expectTrim(name: string, ...parts: Mesh[]): Promise<void> {
  for (const part of parts) {
    const size = part.scale.toArray();
    // A speck is a fortieth of the longest side: 0.3 for a wall 12 long.
    const speck = Math.max(...size) / 40;
    for (const end of [-0.5, 0.5]) {
      // The specks sit on two opposite corners, for that wall at (-6, -2.5, -0.3) and (6, 2.5,
      // 0.3), and mark how far the part reaches.
      addDetailBox(part, 0, [speck, speck, speck], size.map((length) => end * length) as Triple);
    }
    bakeDetails(part);
    // In three the layers are tested for each object by itself. A part in no layer is not drawn,
    // while its children still can be.
    part.layers.disableAll();
  }
  await expectLook(`details/${name}`, new Group().add(...parts));
}

test.each<[string, Triple, string?]>([
  ['antenna', [1, 3, 1]],
  ['boat', [2, 1, 5]],
  ['bridge', [8, 5, 4]],
  ['cabinet', [2, 3, 1.5]],
  ['cargo', [2, 2, 2]],
  ['cladding', [6, 4, 0.3]],
  ['column', [1, 9, 1]],
  ['dish', [4, 1.5, 4]],
  ['dish', [4, 1.5, 4], 'big-radar'],
  ['foundation', [12, 1, 9]],
  ['hatch', [5, 0.5, 8]],
  ['hull', [3, 2, 9]],
  ['nose', [3, 5, 3]],
  ['panel', [4.7, 1.55, 0.25], 'domino-fence'],
  ['post', [0.3, 2, 0.3]],
  ['roof', [7, 0.4, 8]],
  ['rotor', [6, 0.2, 1]],
  ['tank', [3, 6, 3]],
  ['trunk', [1, 4, 1]],
  ['wall', [12, 5, 0.6]],
  ['wheel', [1.5, 0.5, 1.5]],
  ['window', [7, 2, 0.2]],
])('a %s of %j has its trim in its place', async (tag, size, kind) => {
  // The kind goes into the name, or the two dishes of equal size would share one picture.
  await expectTrim(`${kind ? `${kind}-` : ''}${tag}`, decorated(tag, size, kind));
});

test('vehicles, wagons, aircraft and barrels are trimmed as they should be', async () => {
  const body: Triple = [4.5, 1.8, 9];
  const cabin: Triple = [3.9, 2, 3.4];
  const trims: Record<string, (pieces: [Mesh, Mesh, Mesh]) => void> = {
    car: (pieces) => decorateRoadVehicle(pieces, 'car'),
    truck: (pieces) => decorateRoadVehicle(pieces, 'truck'),
    apc: (pieces) => decorateRoadVehicle(pieces, 'apc'),
    wagon: ([, hull]) => decorateRailCar(hull, undefined, false),
    locomotive: ([, hull, top]) => decorateRailCar(hull, top, true),
    aircraft: ([wing, hull, top]) => decorateAircraft(hull, wing, top),
    barrel: ([barrel]) => decorateCargo(barrel, 'barrel'),
  };
  for (const [name, trim] of Object.entries(trims)) {
    // Each trim gets new pieces, because the details are stored on the meshes and would pile up
    // from one vehicle to the next.
    const pieces: [Mesh, Mesh, Mesh] = [plainPart([3, 0.4, 3]), plainPart(body), plainPart(cabin)];
    trim(pieces);
    // The top is raised only after trimming, so this changes the picture but not the trim, which
    // was chosen with all pieces at the origin.
    pieces[2].position.y = 2;
    await expectTrim(name, ...pieces);
  }
});

// The sums keep groups of boxes apart, and the zeros are parts that stay bare. A column 9 high
// gets 12 boxes and one 2 high none; a roof twice as long goes from 6 to 9 in its first group.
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
    // The matrix is stored by columns, so places 12 and 14 are the x and z of the box, and their
    // hypotenuse is its distance from the upright axis. The ninth box must lie at a quarter of the
    // distance of the first.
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

  // The chassis is used again on purpose: it got nothing by itself, and must still get nothing
  // beside pieces that are trimmed.
  const pieces = [chassis, plainPart([3, 2, 3]), plainPart([1.5, 1.35, 1.5]), plainPart([0.2, 1, 7])];
  decorateRoadVehicle(pieces, 'truck');
  expect(pieces.map((piece) => detailCount(piece) > 0)).toEqual([false, true, true, true]);
});

test('the corner of a house has its collars, but no ladder', () => {
  // The free column of 1 by 9 by 1 above gets 12 boxes, while this slim and even taller one gets
  // only 2.
  expect(detailCount(decorated('column', [0.42, 9.6, 0.42], 'house'))).toBe(2);
});
