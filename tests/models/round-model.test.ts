/*
 * Builds rounds without any canvas and checks their measures, the sharing of their parts and their
 * pose in flight. One RoundModels serves all tests, which is what lets a second round of the same
 * kind reuse geometry and materials of the first.
 */
import { Box3, type Mesh, Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { AmmoId } from '../../src/catalogues/ids';
import { RoundShapeTable } from '../../src/catalogues/round-skins';
import { poseRoundModel, RoundModels } from '../../src/models/rounds/round-model';

const models = new RoundModels(() => undefined);
const origin = new Vector3();

test.each(Object.keys(RoundShapeTable) as AmmoId[])(
  '%s: as long as its table says, and nothing new for the second one',
  (id) => {
    const round = models.buildRoundModel(id, 'shark');
    const { spin, shape, meshes } = round.userData;
    const parts = spin.children as Mesh[];
    const solid = new Box3();
    // The flame is left out, or its length behind the tail would count as part of the body.
    for (const part of parts) if (part !== round.userData.flame) solid.expandByObject(part);
    const length = solid.getSize(new Vector3()).z;
    expect(length / shape.length).toBeGreaterThan(0.9);
    expect(length / shape.length).toBeLessThan(1.25);
    // The flame burns behind it.
    if (round.userData.flame) expect(round.userData.flame.position.z).toBeLessThan(-0.4 * shape.length);

    const twin = models.buildRoundModel(id, 'shark').userData.spin.children as Mesh[];
    expect(meshes).toBeLessThanOrEqual(8);
    expect(new Set(parts.map(({ material }) => material)).size).toBe(meshes);
    expect(twin.map(({ geometry, material }) => [geometry, material])).toEqual(
      parts.map(({ geometry, material }) => [geometry, material]),
    );
    // toEqual above would accept equal copies; toBe demands the very same geometry object.
    for (const [index, part] of parts.entries()) expect(twin[index]?.geometry).toBe(part.geometry);
  },
);

test('a round flies nose first, rolls by its age and falls back to a plain one', () => {
  const round = models.buildRoundModel('unheard-of', 'unseen');
  expect(round.userData).toMatchObject({ id: 'unheard-of', skin: 'unseen', shape: RoundShapeTable.ap });
  // The direction is straight down, so the nose, which is +z in the model, must end up at y = -1.
  poseRoundModel(round, { x: 1, y: 2, z: 3 }, { x: 0, y: -40, z: 0 }, 0);
  expect(new Vector3(0, 0, 1).applyQuaternion(round.quaternion).y).toBeCloseTo(-1);
  expect(round.userData.spin.position.toArray()).toEqual([0.025, 0, 0]);
  expect(round.userData.spin.rotation.y).toBeCloseTo(0.018);
  // With no direction to follow, the round keeps the attitude of the call before. Half a unit of
  // age gives a roll of 4.
  poseRoundModel(round, origin, origin, 0.5);
  expect(round.userData.spin.rotation.z).toBe(4);
  expect(new Vector3(0, 0, 1).applyQuaternion(round.quaternion).y).toBeCloseTo(-1);
});
