import { type Shape, Sphere } from 'cannon-es';
import { type BufferGeometry, MeshLambertMaterial, Quaternion, Texture, Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { PartsBlueprint, StructureBlueprint } from '../../../../src/engine/contracts/structure-blueprint';
import {
  projectDistributedParts,
  type SourceSurface,
} from '../../../../src/engine/flat-world/capture/distributed-parts';
import { hydrateStructure } from '../../../../src/engine/flat-world/capture/hydrate-structure';
import { captureStructureBlueprint } from '../../../../src/engine/flat-world/capture/structure-blueprint';
import { OriginalWorldChart } from '../../../../src/engine/flat-world/ground/original-world-chart';
import { buildHouse } from '../../../../src/engine/structures/buildings/house-builder';
import { buildOilDepot } from '../../../../src/engine/structures/buildings/oil-depot-builder';
import { DestructibleStructure } from '../../../../src/engine/structures/model/destructible-structure';
import { siteContext } from '../../../../src/engine/structures/model/site-context';
import type { StructurePart } from '../../../../src/engine/structures/model/structure-part';
import { buildEveryStructure } from '../../structures/every-structure';
import { at, structureYard } from '../../structures/structure-yard';
import { describeParts } from './structure-parts';

const geometries = new Map<string, BufferGeometry>();
const geometry = (ref: string) => geometries.get(ref);

function capture(structure: DestructibleStructure) {
  const geometryRef = (shape: BufferGeometry) => {
    geometries.set(shape.uuid, shape);
    return shape.uuid;
  };
  return captureStructureBlueprint(structure, { sourceId: `source-${structure.kind}-0`, geometryRef });
}

test('every kind of building is either the same again from its parts, or tells why it needs its builder', () => {
  const { frontier: ctx, entities } = structureYard();
  buildEveryStructure(ctx);

  const native: Record<string, string> = {};
  for (const original of entities as DestructibleStructure[]) {
    const blueprint = JSON.parse(JSON.stringify(capture(original))) as StructureBlueprint;
    if (blueprint.hydration === 'native-factory') {
      native[original.kind] = blueprint.nativeFactory.reasons.join();
      continue;
    }
    const { position } = original.g;
    const copy = hydrateStructure(structureYard().context, blueprint, { geometry, placement: position });
    expect(describeParts(copy), original.kind).toEqual(describeParts(original));
    expect(copy.snapshot(), original.kind).toEqual(original.snapshot());
    expect(copy.pos, original.kind).toEqual(original.pos);
    const reachOf = ({ radius, hitR, width, frame, gentleCollapse }: DestructibleStructure) => [
      ...[radius, hitR, width, frame, gentleCollapse === true],
    ];
    expect(reachOf(copy), original.kind).toEqual(reachOf(original));
  }
  expect(native).toEqual({
    airdefense: 'special-constructor:AirDefenseGun',
    'big-radar': 'Unknown part.inside closure requires a native factory',
    cruiser: 'special-constructor:ClimateShip',
    fuel: 'special-constructor:FuelTank',
    fumarole: 'source-animation,source-callback:animation',
    gondola: 'dynamic-source-body',
    launchfuel: 'special-constructor:FuelTank',
    rocket: 'special-constructor:SpaceportRocket',
    'silo-hatch': 'special-constructor:SiloHatch',
  });
});

test('a damaged house collapses on from where it was, wherever it is put', () => {
  const flat = structureYard();
  const house = buildHouse(flat.context, { x: 0, y: 0, z: 0, yaw: 0.4 });
  house.release(1);
  const frame = { position: new Vector3(50, 9, 0), quaternion: new Quaternion().setFromAxisAngle(at(0, 0, 1), 1) };
  const copy = hydrateStructure(siteContext(structureYard().context, frame), capture(house), { geometry });
  expect(copy.g.position).toEqual(frame.position);
  expect(copy.g.quaternion.angleTo(frame.quaternion.clone().multiply(house.g.quaternion))).toBeCloseTo(0);
  expect([copy.parts.has(1), copy.sequence]).toEqual([false, house.sequence]);
  // Without the wall under its eave one slope of the roof comes down, and the other stays.
  for (const structure of [house, copy]) {
    const held = [...structure.parts.values()].filter(({ tag, m }) => tag !== 'roof' && m.position.x > 1);
    for (const { id } of held) structure.release(id);
    structure.settle();
  }
  expect(house.snapshot().tagCounts.roof).toBe(1);
  expect([...copy.parts.keys()]).toEqual([...house.parts.keys()]);
  expect(copy.part(0, [1, 1, 1], [0, 0, 0])).toBe(house.sequence);
});

test('parts that look alike are drawn together, and a ball stays a ball', () => {
  const { context } = structureYard();
  const stones = new DestructibleStructure(context, { x: 0, y: 0, z: 0 });
  for (const [x, colour] of [0x888888, 0x888888, 0x999999].entries()) stones.part(colour, [1, 1, 1], [2 * x, 0, 0]);
  const [first] = stones.parts.values();
  stones.body.shapes[0] = new Sphere(0.5);
  Object.assign(first as object, { shape: stones.body.shapes[0] });
  const copy = hydrateStructure(context, capture(stones), { geometry });
  expect(copy.drawBatches).toBe(2);
  expect(copy.body.shapes.map(({ type }) => type)).toEqual([Sphere.types.SPHERE, Sphere.types.BOX, Sphere.types.BOX]);
});

test.each<[string, (structure: DestructibleStructure, part: StructurePart) => void]>([
  [
    'Special material requires a native factory',
    (_, { m }) => (m.material = new MeshLambertMaterial({ map: new Texture() })),
  ],
  ['Structure blueprint requires finite plain data', (_, { m }) => (m.userData.debrisMass = Number.NaN)],
  ['Unknown part.load closure requires a native factory', (_, part) => (part.load = () => undefined)],
  ['Unknown part callback: onHit', (_, part) => Object.assign(part, { onHit() {} })],
  ['Part collider is absent from source body', ({ body }) => body.shapes.pop()],
  ['Non-positive part scale', (_, { m }) => m.scale.setX(0)],
  [
    'scaled-source-root,source-callback:onFall',
    (structure) => structure.g.scale.setX(2) && Object.assign(structure, { onFall() {} }),
  ],
])('%s', (reason, spoil) => {
  const { context } = structureYard();
  const structure = new DestructibleStructure(context, { x: 0, y: 0, z: 0 });
  const id = structure.part(0, [1, 1, 1], [0, 0, 0]);
  spoil(structure, structure.parts.get(id) as StructurePart);
  const blueprint = capture(structure);
  expect(blueprint).toMatchObject({ partCount: 1, nativeFactory: { constructor: 'DestructibleStructure' } });
  expect(() => hydrateStructure(context, blueprint, { geometry })).toThrow(`Native factory required: ${reason}`);
});

test('what lies spread out follows a round ground, part by part', () => {
  const { context, entities } = structureYard();
  buildOilDepot(context, { x: 300, y: 12, z: -200, yaw: 0.5 });
  const fence = entities.find(({ kind }) => kind === 'fence') as DestructibleStructure;
  const blueprint = capture(fence) as PartsBlueprint;
  const chart = new OriginalWorldChart();
  const surface: SourceSurface = {
    originalFrame({ position: { x, y, z }, quaternion }) {
      const frame = chart.frame(x, z, y);
      return { position: frame.position, quaternion: frame.quaternion.multiply(quaternion) };
    },
  };
  const { position, quaternion } = chart.frame(300, -200, 12);
  const copy = hydrateStructure(siteContext(context, { position, quaternion }), blueprint, { geometry });
  expect(projectDistributedParts(copy, blueprint, { surface })).toMatchObject({ projected: true, parts: 132 });
  copy.body.updateAABB();
  for (const part of copy.parts.values()) {
    const centre = copy.partCentre(part);
    const { x, z } = chart.fromWorld(centre);
    const original = fence.partCentre(fence.parts.get(part.id) as StructurePart);
    expect(original.distanceTo(at(x ?? 0, centre.length() - chart.radius, z ?? 0))).toBeLessThan(1e-6);
    const offset = copy.body.shapeOffsets[copy.body.shapes.indexOf(part.shape as Shape)]!;
    expect(centre.distanceTo(copy.body.pointToWorldFrame(offset) as never)).toBeLessThan(1e-6);
  }

  const house = buildHouse(context, { x: 0, y: 0, z: 0 });
  const rigid = projectDistributedParts(house, capture(house), { surface });
  expect(rigid).toEqual({ projected: false, kind: 'house', parts: 0, reason: 'rigid-source-kind' });
});
