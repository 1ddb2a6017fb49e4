/*
 * Builds tanks from the model files and from plain parts, and checks that both can be driven,
 * aimed, broken up and painted. The order at the top matters: one tank is built while the library
 * is still empty, then the files are loaded, and the other builder is made after that. The tests
 * share the library, the paint and the mesh kit, but each builds the rigs that it moves or takes
 * apart. Tracks follow the wheels only when syncTracks is called, so the tests turn wheels or hide
 * links first and look afterwards.
 */
import { Box3, type InstancedMesh, type Material, type Mesh, type Object3D, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { TankClassTable } from '../../src/catalogues/tank-classes';
import { createMeshKit } from '../../src/models/kit/mesh-kit';
import { TankModels } from '../../src/models/tanks/tank-models';
import { TankPaint } from '../../src/models/tanks/tank-paint';
import type { TankRig } from '../../src/models/tanks/tank-rig';
import { fleetLibrary } from './model-files';

const library = fleetLibrary();
const paint = new TankPaint(() => undefined);
const { meshKit } = createMeshKit();
const build = (models: TankModels, model?: string, skin?: string): TankRig =>
  models.buildTankModel(meshKit, 0x4e6b3f, 0x577346, 0x2c3a26, model, skin);

const plain = build(new TankModels(library, paint), 'scout', 'army');
await library.loadFleetAssets();
const models = new TankModels(library, paint);

const trianglesOf = (root: Object3D): number => {
  let corners = 0;
  root.traverse((node) => {
    // Three indices make a triangle. Groups have no geometry and count as nothing, and so does
    // geometry without an index.
    corners += (node as Mesh).geometry?.index?.count ?? 0;
  });
  return corners / 3;
};
const decals = (rig: TankRig): Object3D[] => rig.turret.children.filter((child) => child.userData.visualOnly);
const isShaded = ({ castShadow, receiveShadow }: Mesh): boolean => castShadow && receiveShadow;
/**
 * Goes through each vertex in world space, because the corner of a tilted link's bounding box can
 * lie lower than the link itself. It reads matrixWorld as it is, so the matrices must be up to
 * date.
 */
const lowest = (meshes: readonly Mesh[]): number =>
  Math.min(
    ...meshes.map((mesh) => {
      mesh.geometry.computeBoundingBox();
      const corner = new Vector3();
      const { position } = mesh.geometry.attributes;
      let low = Infinity;
      for (let at = 0; at < (position?.count ?? 0); at++) {
        low = Math.min(low, corner.fromBufferAttribute(position as never, at).applyMatrix4(mesh.matrixWorld).y);
      }
      return low;
    }),
  );

test.each(['scout', 'worker', 'bunker'] as const)(
  'the %s of the model files can be driven, aimed and blown up',
  (model) => {
    const rig = build(models, model, 'army');
    // Needed for lowest() further down, which does not update the matrices itself.
    rig.g.updateMatrixWorld(true);
    expect(rig.source).toBe('blender-glb');
    expect(trianglesOf(library.fleetTankRoot(model) as Object3D)).toBeLessThanOrEqual(15_000);
    expect(
      rig.muzzleTip
        .getWorldPosition(new Vector3())
        .toArray()
        .map((place) => place.toFixed(2)),
    ).toEqual(['0.00', '3.25', '6.80']);
    expect(rig.wheels).toHaveLength(10);
    // Over bumps they play about where they are.
    expect(rig.wheels.map(({ userData }) => userData.restY)).toEqual(rig.wheels.map(({ position }) => position.y));
    // Left is the side of negative x; both tracks touch the ground that the physics stands the tank on.
    expect(rig.trackBelts.map(({ belt }) => Math.sign(belt.position.x))).toEqual([-1, 1]);
    for (const { links, baseHeight, belt } of rig.trackBelts) {
      // One digit of precision allows a difference below 0.05, so the lowest point may lie between
      // 0 and 0.1.
      expect(lowest(links)).toBeCloseTo(0.05, 1);
      expect(baseHeight).toBe(belt.scale.y);
    }
    // The disc darkens the ground and does not hide it.
    expect((rig.contact.material as Material).transparent).toBe(true);
    // The gun is raised by itself.
    rig.pivot.rotation.x = -0.3;
    expect(rig.turret.rotation.x).toBeCloseTo(0);
    const fragments = rig.fragmentMeshes();
    // The pieces share out the mass of the class: none may get lost or be counted twice when a
    // tank breaks up.
    const mass = fragments.reduce((sum, mesh) => sum + mesh.userData.debrisMass, 0);
    expect(mass).toBeCloseTo(TankClassTable[model].mass, 3);
    expect(fragments.filter((mesh) => mesh.userData.fragmentRole === 'structural')).toHaveLength(2);
    expect(rig.fragmentMeshes(rig.turret).length).toBeLessThan(fragments.length);
    expect(fragments.every(isShaded)).toBe(true);
    // A wreck lies on the ground as it is seen.
    for (const { scale, userData } of fragments) {
      const seen = new Box3().setFromCenterAndSize(new Vector3(), scale).expandByScalar(0.3);
      // The solid boxes are placed in the fragment's own frame, so both are compared around the
      // origin. Each may stick out by 0.3 at most, and fragments without such boxes are passed
      // over.
      for (const { size, position } of userData.compoundDebris ?? []) {
        const solid = new Box3().setFromCenterAndSize(new Vector3(...position), new Vector3(...size));
        expect(seen.containsBox(solid)).toBe(true);
      }
    }
    expect(fragments.every(({ material }) => (material as Material).userData.fleetSkin === 'army')).toBe(true);
    // The numbers look outwards.
    const outwards = decals(rig).map((plate) => plate.getWorldDirection(new Vector3()).x * plate.position.x);
    expect(outwards.map((way) => way > 1)).toEqual([true, true]);
    expect(decals(build(models, model, 'zebra'))).toHaveLength(0);
  },
);

test('tracks run with the wheels, lie still when torn, and upload nothing while the tank stands', () => {
  const rig = build(models, 'worker', 'army');
  const [left, right] = rig.trackBelts as [TankRig['trackBelts'][0], TankRig['trackBelts'][0]];
  // In three the version of an attribute rises whenever needsUpdate is set, so an unchanged number
  // means that no new upload was asked for.
  const uploads = (): number => (left.batch.mesh.instanceMatrix as { version: number }).version;
  const atRest = uploads();
  rig.syncTracks();
  expect(uploads()).toBe(atRest);

  // A track counts as torn when its belt has sunk well below its normal height. The right wheels
  // turn as well further down, yet the right shoes must not move.
  right.belt.scale.y *= 0.43;
  const onGround = left.links[10]!;
  const before = onGround.position.z;
  // Copies are needed, since syncTracks moves the links and would change the remembered places
  // with them.
  const places = ([left, right] as const).map(({ links }) => links.map((link) => link.position.clone()));
  for (const wheel of rig.wheels) wheel.rotation.x = 0.2;
  rig.syncTracks();
  expect(uploads()).toBeGreaterThan(atRest);
  const moves = [left, right].map(({ links }, side) =>
    links.map((link, at) => link.position.distanceTo(places[side]?.[at] as Vector3)),
  );
  // The way rolled is the angle times the radius of the wheel. Shoes on a bend move along a chord,
  // so the bounds leave some room.
  expect(Math.min(...moves[0]!)).toBeGreaterThan(0.1);
  expect(Math.max(...moves[0]!)).toBeLessThan(0.2);
  // Driving forward, the shoes on the ground stay behind.
  expect(onGround.position.z).toBeLessThan(before);
  expect(Math.max(...moves[1]!)).toBe(0);

  // A wheel that has rolled as far as a shoe is long has brought each shoe to where the next one lay.
  const [wheel] = rig.wheels as [Mesh];
  const length = places[0]![10]!.distanceTo(places[0]![11]!);
  const tilts = left.links.map(({ userData }) => userData.tilt);
  // Sets the angle anew instead of adding to the 0.2, so the way counts from the places remembered
  // at rest. Length divided by radius gives the angle, and the radius is half of scale.y; the
  // factor stops just short of a full shoe.
  for (const { rotation } of rig.wheels) rotation.x = (0.9999 * length) / (wheel.scale.y / 2);
  rig.syncTracks();
  // The last link is left out, as the list has no next place for it.
  for (const [index, link] of left.links.slice(0, -1).entries()) {
    expect(link.position.distanceTo(places[0]![index + 1]!)).toBeLessThan(0.01);
    expect(link.rotation.x).toBeCloseTo(tilts[index + 1], 2);
  }
});

test('hidden links are not drawn, and released ones are drawn by themselves', () => {
  const rig = build(models, 'scout', 'army');
  const { links, batch } = rig.trackBelts[0] as TankRig['trackBelts'][0];
  for (const link of links) link.visible = false;
  rig.syncTracks();
  expect(batch.mesh.visible).toBe(false);
  links[4]!.visible = true;
  rig.syncTracks();
  // Only visible links take up an instance, so showing one out of all gives a count of 1.
  expect([batch.mesh.visible, (batch.mesh as InstancedMesh).count]).toEqual([true, 1]);
  rig.materializeTracks();
  // Another sync after the release must not put the links back into the batch. A mask of 1 is the
  // default layer, in which a camera normally sees them.
  rig.syncTracks();
  expect(batch.mesh.parent).toBeNull();
  expect(links.every((link) => link.layers.mask === 1)).toBe(true);
});

test('a tank of plain parts stands in until the files are there, and for classes without one', () => {
  expect(plain.source).toBeUndefined();
  expect(plain.trackBelts.map(({ links }) => links.length)).toEqual([22, 22]);
  expect(plain.wheels).toHaveLength(10);
  expect([plain.barrel, ...plain.wheels].every(isShaded)).toBe(true);
  expect(plain.detailBoxes).toBeGreaterThan(30);
  // Plain objects inherit both names, so looking them up without asking for an own key would find
  // a function instead of nothing. The rig still keeps the names that it was given.
  const unknown = build(models, 'toString', 'constructor');
  expect([unknown.source, unknown.model, unknown.skin]).toEqual([undefined, 'toString', 'constructor']);

  // This library is never loaded, so even a class that has a file is built from plain parts.
  const bare = new TankModels(fleetLibrary(), paint);
  const pattern = paint.patternMaterial('leopard');
  const worn = build(bare, 'bunker', 'leopard')
    .fragmentMeshes()
    .filter((mesh) => mesh.material === pattern);
  // Skirts and turret plates, hull, glacis, turret, mantlet and cupola.
  expect(worn).toHaveLength(3 * 4 + 5);
});

test('paint comes by skin, each tank frees its own, and all of it is one program', () => {
  const first = paint.fleetPaintMaterial('rescue');
  const second = paint.fleetPaintMaterial('nobody');
  expect(first.customProgramCacheKey()).toBe(second.customProgramCacheKey());
  // The colour is changed before copying, to show that a copy takes over the present state of the
  // material and not that of its skin.
  second.color.set(0x333333);
  const copy = paint.cloneFleetMaterial(second);
  expect(copy).not.toBe(second);
  expect([copy.userData.fleetSkin, copy.color.getHex()]).toEqual(['nobody', 0x333333]);
  expect(copy.userData.fleetPaint.fleetTrim.value.getHexString()).toBe('303b32');
  expect(paint.fleetPaintMaterial('panda').userData.fleetPaint).toMatchObject({ fleetUsePattern: { value: 1 } });
  // Pattern materials are shared: asking twice gives the same object, unlike cloneFleetMaterial,
  // which makes a new one.
  expect(paint.patternMaterial('bee')).toBe(paint.patternMaterial('bee'));
});
