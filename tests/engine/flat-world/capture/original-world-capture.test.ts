import { Group, Mesh, type Object3D } from 'three';
import { expect, test } from 'vitest';
import type {
  CapturedMaterial,
  CapturedModel,
  OriginalWorldSnapshot,
} from '../../../../src/engine/contracts/original-world';
import { strictPlainData } from '../../../../src/engine/flat-world/capture/plain-data';
import { Boulder } from '../../../../src/engine/flat-world/scenery/boulder';
import { ForestBatcher } from '../../../../src/engine/flat-world/scenery/forest-batcher';
import { NATURE_GEOMETRIES } from '../../../../src/engine/flat-world/scenery/nature-geometries';
import { NatureProp } from '../../../../src/engine/flat-world/scenery/nature-prop';
import { structureMaterial } from '../../../../src/engine/structures/model/structure-geometry';
import { RoadVehicle } from '../../../../src/engine/structures/vehicles/road-vehicle';
import { assembleVehicleModel, type VehicleModel } from '../../../../src/engine/structures/vehicles/vehicle-model';
import { restoreDetails } from '../../../../src/models/details/detail-boxes';
import { road } from '../../structures/vehicles/road';
import { woodland } from '../scenery/woodland';
import { captureSmallMap } from './small-map';

/** The members that are data: everything but the ground and what it lends out. */
function dataOf(snapshot: OriginalWorldSnapshot) {
  const { terrain, geometry, copyGeometry, material, catalog, summary, ...data } = snapshot;
  return data;
}

test('names, roles and groups are made of kinds and places alone', () => {
  const tree = () => ({ kind: 'tree', alive: true }) as never;
  const [lone, near, far, deep] = [tree(), tree(), tree(), tree()] as object[];
  const result = { a: [lone, near], ctx: { far }, b: { c: { d: { e: deep, f: { far } } } } };
  const snapshot = captureSmallMap({
    entities: [lone, near, lone, far, deep] as never,
    factoryRecords: [
      { factory: 'plant', args: { site: { x: 1 } }, result: near },
      { factory: 'wood', args: { site: { x: 2 } }, result },
    ],
    groups: { coop: { bird: near, flock: [far, 3, undefined], site: { x: 1 }, secret: 5 }, silo: undefined },
  });
  expect(snapshot.actors.map(({ sourceId }) => sourceId)).toEqual([0, 1, 2, 3].map((n) => `source-tree-${n}`));
  expect(snapshot.sourceCounts).toEqual({ tree: 4 });
  expect(snapshot.factories.map(({ roles }) => roles)).toEqual([
    { self: 'source-tree-1' },
    { 'self.a.0': 'source-tree-0', 'self.a.1': 'source-tree-1', 'self.b.c.d.e': 'source-tree-3' },
  ]);
  const recipe = { groupId: 'source-factory-1', factory: 'wood', args: { site: { x: 2 } }, role: 'self.a.1' };
  expect(snapshot.actors[1]?.recipe).toEqual(recipe);
  expect(snapshot.groups).toEqual({
    coop: { bird: { sourceId: 'source-tree-1' }, flock: [{ sourceId: 'source-tree-2' }, 3], site: { x: 1 } },
  });
  expect(() => snapshot.geometry('geometry-0')).toThrow('Unknown original geometry: geometry-0');
});

test('everything that grows, lies and drives on the map can be written down and read again', () => {
  const { entities, context, plant, scene, physics } = woodland();
  const trees = [plant(0, 0), plant(40, 0, true)];
  const crate = new NatureProp(context, { x: 20, y: 0, z: 20, type: 'crate', yaw: 1, seed: 1 });
  const rolling = new NatureProp(context, { x: -20, y: 0, z: 20, type: 'boulder', yaw: 1, seed: 1 });
  rolling.wakeStone();
  const stone = new Mesh(NATURE_GEOMETRIES.rock, structureMaterial(0x888888));
  stone.scale.set(2, 3, 4);
  stone.castShadow = true;
  entities.push(new Boulder(physics, stone, () => 0));
  new ForestBatcher(scene, [...trees, crate]);
  entities.push(new RoadVehicle(road().traffic, 60, 60, true, 'apc'));

  const snapshot = captureSmallMap({ entities });
  const data = dataOf(snapshot);
  expect(strictPlainData(data)).toStrictEqual(data);
  expect(() => Object.assign(data.actors[0]?.properties as object, { hp: 1 })).toThrow(TypeError);

  const [tree, , boulder, vehicle] = snapshot.actors;
  expect(snapshot.actors.map((actor) => actor.constructor)).toEqual(['Tree', 'Tree', 'Boulder', 'RoadVehicle']);
  expect(tree).toMatchObject({ properties: { hp: 52, h: trees[0]?.h, species: trees[0]?.species, falling: false } });
  expect(tree?.render).toHaveLength(trees[0]?.renderParts.length as number);
  expect([tree, boulder].map((actor) => actor?.render.every(({ castShadow }) => castShadow))).toEqual([true, true]);
  // The forest draws the meshes, and yet they are where the tree has them.
  const trunk = trees[0]!.renderParts[0]!;
  expect(tree?.render[0]?.position).toEqual(trunk.position.toArray().map((value) => expect.closeTo(value)));
  expect(boulder).toMatchObject({
    render: { length: 1 },
    body: { shapes: [{ type: 1 }], mass: expect.any(Number) },
  });
  expect(vehicle).toMatchObject({
    properties: { patrol: true, type: 'apc', phase: expect.any(Number) },
    body: { crushMass: 16000 },
  });
  expect(snapshot.structures.map((structure) => structure.hydration === 'native-factory' && structure)).toMatchObject([
    { nativeActor: { kind: 'NatureProp', propType: 'crate', groundStart: 0 }, partBlueprint: { parts: { length: 6 } } },
    { nativeFactory: { reasons: ['special-constructor:NatureProp', 'dynamic-source-body'] }, partCount: 3 },
  ]);
});

/** As the globe does it: nodes become groups and pieces, and references between them are tied again. */
function rebuildModel(snapshot: OriginalWorldSnapshot, { graph, type, spec }: CapturedModel): VehicleModel {
  const g = new Group();
  const built = new Map<string | null, Object3D>([
    [null, g],
    [graph.roots.g, g],
    [graph.roots.detailRoot, g],
  ]);
  for (const node of graph.nodes) {
    if (built.has(node.id) || (node.geometryRef && !graph.parts.includes(node.id))) continue;
    const { ref } = (node.material ?? {}) as CapturedMaterial;
    const object = node.geometryRef
      ? new Mesh(snapshot.geometry(node.geometryRef), snapshot.material(ref))
      : new Group();
    object.position.fromArray(node.position);
    object.quaternion.fromArray(node.quaternion);
    object.scale.fromArray(node.scale);
    if (object instanceof Mesh) restoreDetails(object, node.details);
    built.get(node.parent)?.add(object);
    built.set(node.id, object);
  }
  const resolve = (value: unknown) => built.get((value as { nodeId: string }).nodeId) ?? value;
  for (const { id, userData } of graph.nodes) {
    const object = built.get(id);
    for (const [name, value] of Object.entries(userData)) if (object) object.userData[name] = resolve(value);
  }
  const meshes = graph.parts.map((id) => built.get(id) as Mesh);
  return assembleVehicleModel({
    g,
    parts: meshes,
    details: meshes.filter(({ userData }) => userData.roadBatch),
    wheels: graph.wheels.map((id) => built.get(id) as Mesh),
    spec: spec as never,
    type: type as never,
  });
}

test.each(['car', 'truck', 'apc'] as const)('a captured %s is put together again piece by piece', (type) => {
  const { entities, traffic } = road();
  const { model } = new RoadVehicle(traffic, 60, 60, false, type);
  const snapshot = captureSmallMap({ entities });
  const captured = snapshot.actors[0]?.model as CapturedModel;
  const copy = rebuildModel(snapshot, captured);
  const shaded = model.parts.filter(({ castShadow }) => castShadow).length;
  const isPart = ({ id }: { id: string }) => captured.graph.parts.includes(id);
  expect(captured.graph.nodes.filter((node) => isPart(node) && node.castShadow)).toHaveLength(shaded);
  const shapeOf = ({ g, parts, wheels, details, fittings }: VehicleModel) => ({
    pieces: parts.map(({ geometry, position, quaternion, scale }) => [
      geometry.uuid,
      ...position,
      ...quaternion,
      ...scale,
    ]),
    turret: (g.userData.turret as Group | undefined)?.position.toArray(),
    muzzle: (g.userData.muzzle as Group | undefined)?.parent === g.userData.turret,
    hubs: wheels.map((wheel) => [parts.indexOf(wheel), parts.indexOf(wheel.userData.hub), wheel.userData.side]),
    draws: g.children.length,
    details,
    fittings: fittings.state(),
  });
  expect(shapeOf(copy)).toEqual(shapeOf(model));
});
