import { Box3, Group, Matrix4, type Mesh, type Object3D, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { debrisPolicy } from '../../../src/engine/combat/debris/debris-policy';
import type { DebrisItem, Detach } from '../../../src/engine/contracts/debris';
import { DestructibleStructure } from '../../../src/engine/structures/model/destructible-structure';
import { RoadVehicle } from '../../../src/engine/structures/vehicles/road-vehicle';
import { bakeDetails } from '../../../src/models/details/detail-boxes';
import { visitFaces } from '../../play/painted-faces';
import { paintsOf } from '../../play/paints';
import { buildEveryStructure } from './every-structure';
import { structureYard } from './structure-yard';
import { road } from './vehicles/road';

/** Between the bounds of a whole thing and those of its pieces: some lose their small boxes. m */
const FRAYED = 1.2;

/** Takes whatever comes off, dressed as the debris is, and leaves it where it began. */
function heapOf(ctx: { detach: unknown }) {
  const heap = new Group();
  const roles = { structural: 0, rubble: 0, cosmetic: 0 };
  const sums = { pace: 0, tons: 0 };
  const detach: Detach = (piece, velocity = new Vector3()) => {
    heap.attach(piece);
    const { role, mass } = debrisPolicy(piece, piece.scale);
    roles[role]++;
    sums.pace += Math.hypot(velocity.x, velocity.y, velocity.z);
    sums.tons += mass / 1000;
    for (const mesh of [piece, ...piece.children]) bakeDetails(mesh as Mesh);
    return { m: piece } as DebrisItem;
  };
  ctx.detach = detach;
  const describe = (): string => {
    const pieces = heap.children.length;
    const weights = `${sums.tons.toFixed(1)} t at ${(sums.pace / pieces).toFixed(1)} m/s`;
    return `${Object.values(roles).join('/')} pieces, ${weights}, ${paintsOf(heap)}`;
  };
  return { heap, describe };
}

function boundsOf(model: Object3D): Box3 {
  const bounds = new Box3();
  model.updateWorldMatrix(true, true);
  visitFaces(model, new Matrix4(), ({ corners }) => {
    for (const corner of corners) bounds.expandByPoint(corner);
  });
  return bounds;
}

test('what comes apart begins where it stood, and its pieces wear what it wore', async () => {
  let crater = 0;
  const { frontier, entities } = structureYard({ ground: () => -crater });
  buildEveryStructure(frontier);
  const runway = new DestructibleStructure(frontier, { x: 9, y: 0, z: 5, kind: 'runway' });
  runway.part(0x5e6c68, [12.9, 0.3, 13], [0, 0, 0], { tag: 'tarmac', collide: false });
  runway.batch();
  crater = 3;
  const things = entities
    .filter((entity) => entity instanceof DestructibleStructure)
    .map((structure) => {
      const takeApart = () => {
        // Slabs of tarmac burst over it.
        structure.terrainChanged();
        for (const id of [...structure.parts.keys()]) structure.loseSupport(id);
      };
      return { kind: structure.kind as string, g: structure.g, ctx: structure.ctx, takeApart };
    });
  for (const type of ['car', 'truck', 'tanker', 'apc'] as const) {
    const { traffic } = road();
    const vehicle = new RoadVehicle(traffic, 12, 30, false, type);
    things.push({ kind: type, g: vehicle.g, ctx: traffic as never, takeApart: () => vehicle.destroy() });
  }
  const lines = things.map(({ kind, g, ctx, takeApart }) => {
    const whole = boundsOf(g);
    const { heap, describe } = heapOf(ctx);
    takeApart();
    const pieces = boundsOf(heap);
    const astray = Math.max(pieces.min.distanceTo(whole.min), pieces.max.distanceTo(whole.max));
    expect(astray, kind).toBeLessThan(FRAYED);
    return `${kind}: ${describe()}`;
  });
  await expect([...new Set(lines)].join('\n')).toMatchFileSnapshot('../../pictures/structures/pieces.txt');
});
