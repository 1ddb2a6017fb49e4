import { Box, Vec3 } from 'cannon-es';
import { BoxGeometry, type BufferGeometry, Matrix4, type Mesh, Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { DestructibleStructure } from '../../../src/engine/structures/model/destructible-structure';
import type { StructurePart } from '../../../src/engine/structures/model/structure-part';
import { buildEveryStructure } from './every-structure';
import { structureYard } from './structure-yard';

const yard = structureYard();
buildEveryStructure(yard.frontier);
const structures = yard.entities.filter((entity) => entity instanceof DestructibleStructure);

/** What round things have around them. */
function boxAround({ geometry }: Mesh): BufferGeometry {
  geometry.computeBoundingBox();
  const { min, max } = geometry.boundingBox!;
  const { x, y, z } = max.clone().sub(min);
  return new BoxGeometry(x, y, z).translate((min.x + max.x) / 2, (min.y + max.y) / 2, (min.z + max.z) / 2);
}

/** How far a part's collider reaches beyond its looks or stays behind them, in the structure's own frame, m. */
function metresApart({ body }: DestructibleStructure, { m, shape }: StructurePart): number {
  const index = body.shapes.indexOf(shape!);
  const [min, max] = [new Vec3(), new Vec3()];
  shape!.calculateWorldAABB(body.shapeOffsets[index]!, body.shapeOrientations[index]!, min, max);
  const corners = (shape instanceof Box ? boxAround(m) : m.geometry).clone();
  corners.applyMatrix4(new Matrix4().compose(m.position, m.quaternion, m.scale)).computeBoundingBox();
  const drawn = corners.boundingBox!;
  return Math.max(drawn.min.distanceTo(min as never), drawn.max.distanceTo(max as never));
}

test('every part collides where it is drawn, also when it has been moved and turned', () => {
  const turn = new Quaternion().setFromAxisAngle(new Vector3(2, 3, 6).divideScalar(7), 1);
  const astray = new Set<string>();
  for (const structure of structures) {
    for (const part of structure.parts.values()) {
      if (!part.shape) continue;
      for (const x of [0, 5, 7]) {
        // Leaves stick out a little.
        const slack = part.tag === 'leaves' ? 0.8 : 0.1;
        if (metresApart(structure, part) > slack) astray.add(`${structure.kind}: ${part.tag}`);
        structure.movePart(part.id, new Vector3(x, 2, 3), part.m.quaternion.clone().premultiply(turn));
      }
    }
  }
  expect([...astray]).toEqual([]);
});
