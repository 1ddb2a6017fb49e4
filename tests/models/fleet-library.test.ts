import {
  BoxGeometry,
  ConeGeometry,
  CylinderGeometry,
  Mesh,
  Object3D,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three';
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js';
import { expect, test } from 'vitest';
import { pointInFleetMesh, segmentHitFleetMesh } from '../../src/models/fleet/fleet-hits';
import { convexPlanes } from '../../src/models/kit/convex-planes';
import { fleetLibrary } from './model-files';

const library = fleetLibrary();
await library.loadFleetAssets();

test.each([
  ['plane', 'wing', new BoxGeometry(), 'wing'],
  ['plane', 'core', new BoxGeometry(), 'airbody'],
  ['ufo', 'core', new RoundedBoxGeometry(), 'armor'],
  ['cruiser', 'turret', new BoxGeometry(), 'cabin'],
  ['cruiser', 'deck', new BoxGeometry(), 'panel'],
  ['helicopter', 'gear', new CylinderGeometry(), 'wheel'],
  ['rocket', 'core', new CylinderGeometry(), 'cylinder'],
  ['ufo', 'canopy', new ConeGeometry(), 'canopy'],
  ['rocket', 'nose', new ConeGeometry(), 'nose'],
  ['house', 'wall', new BoxGeometry(), undefined],
  ['rocket', 'core', new SphereGeometry(), undefined],
])('a %s builds its %s from the right form', (kind, tag, geometry, form) => {
  const chosen = library.fleetFormFor(kind, tag, geometry);
  expect(chosen.userData.fleetGeometry).toBe(form);
  if (!form) expect(chosen).toBe(geometry);
});

test('every form fills a unit cube and is convex, so that hits follow its faces', () => {
  const { geometry, usage } = library.fleetAssetState();
  expect(geometry).toBe(9);
  expect(usage.armor).toBe(1);
  for (const name of ['armor', 'panel', 'wing', 'cylinder', 'wheel', 'nose', 'cabin', 'airbody', 'canopy']) {
    const form = library.fleetForm(name, new BoxGeometry());
    expect(form.userData.fleetPlanes, name).toBeDefined();
    expect(
      form.boundingBox
        ?.getSize(new Vector3())
        .toArray()
        .map((side) => side.toFixed(4)),
    ).toEqual(Array(3).fill('1.0000'));
  }
});

test('points and segments meet a convex form at its faces and a hollow one at its box', () => {
  const box = new BoxGeometry();
  const planes = convexPlanes(box);
  expect(planes).toHaveLength(6);
  expect(convexPlanes(new TorusGeometry())).toBeUndefined();
  box.userData.fleetPlanes = planes;
  expect(pointInFleetMesh(box, new Vector3(0.51, 0, 0))).toBe(false);
  expect(pointInFleetMesh(box, new Vector3(0.51, 0, 0), 0.02)).toBe(true);

  for (const geometry of [box, new BoxGeometry()]) {
    const mesh = new Mesh(geometry);
    mesh.scale.set(4, 2, 2);
    mesh.position.set(10, 0, 0);
    const hit = (from: [number, number, number], to: [number, number, number]) =>
      segmentHitFleetMesh(new Vector3(...from), new Vector3(...to), mesh);
    expect(hit([0, 0, 0], [16, 0, 0])).toMatchObject({ fraction: 0.5, point: { x: 8 } });
    expect(hit([10, 0, 0], [20, 0, 0])?.fraction).toBe(0);
    expect(hit([0, 1.1, 0], [16, 1.1, 0])).toBeUndefined();
    expect(hit([0, 0, 0], [7, 0, 0])).toBeUndefined();
  }
});

test('says what a broken model file lacks, to every caller', async () => {
  const emptyRig = () => {
    const scene = new Object3D();
    const root = new Object3D();
    root.name = 'TankRoot';
    return scene.add(root);
  };
  const broken = fleetLibrary({ 'scout.glb': emptyRig });
  const fallback = new BoxGeometry();
  expect(broken.fleetForm('armor', fallback)).toBe(fallback);
  await expect(broken.loadFleetAssets()).rejects.toThrow('Incomplete Blender rig: scout');
  await expect(broken.loadFleetAssets()).rejects.toThrow('Incomplete Blender rig: scout');
  await expect(fleetLibrary({ 'tech.glb': () => new Object3D() }).loadFleetAssets()).rejects.toThrow(
    'Missing Blender form armor',
  );
});
