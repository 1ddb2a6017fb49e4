import { type Body, Box, ConvexPolyhedron, type Shape, Sphere, Vec3 } from 'cannon-es';
import { Box3, Matrix4, Mesh, type Object3D, Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { DestructibleStructure } from '../../../../src/engine/structures/model/destructible-structure';
import { buildEveryStructure } from '../../structures/every-structure';
import { structureYard } from '../../structures/structure-yard';

/** Thin things are solid to a hand's breadth, m; and a crown is solid up to the corners of its box. */
const slackOf = (box: Box3): number => 0.2 + 0.03 * box.getSize(new Vector3()).length();

function cornersOf(shape: Shape): readonly Vec3[] {
  if (shape instanceof Box) return shape.convexPolyhedronRepresentation.vertices;
  if (shape instanceof ConvexPolyhedron) return shape.vertices;
  if (shape instanceof Sphere) return [-1, 1].map((side) => new Vec3(side, side, side).scale(shape.radius));
  throw new Error(`A new kind of collider: ${shape.type}`);
}

/** How a thing is drawn and how it is solid, both in its own axes, m. Absent where they agree. */
function findMismatch(thing: Object3D, body: Body, shapes: readonly Shape[]): object | undefined {
  thing.updateWorldMatrix(true, true);
  const turn = thing.getWorldQuaternion(new Quaternion());
  const frame = new Matrix4().compose(thing.getWorldPosition(new Vector3()), turn, new Vector3(1, 1, 1)).invert();
  const corners: Vector3[] = [];
  thing.traverse((node) => {
    if (!(node instanceof Mesh) || node.name === 'attached-details') return;
    for (let corner = 0; corner < node.geometry.getAttribute('position').count; corner++) {
      corners.push(node.getVertexPosition(corner, new Vector3()).applyMatrix4(node.matrixWorld).applyMatrix4(frame));
    }
  });
  const drawn = new Box3().setFromPoints(corners);
  const slack = slackOf(drawn);
  const solid = new Box3();
  let lost = 0;
  for (const shape of shapes) {
    const index = body.shapes.indexOf(shape);
    for (const corner of cornersOf(shape)) {
      const place = body.shapeOrientations[index]!.vmult(corner).vadd(body.shapeOffsets[index]!);
      const at = new Vector3().copy(body.pointToWorldFrame(place)).applyMatrix4(frame);
      solid.expandByPoint(at);
      // A gable that is turned over still fills the same box.
      if (shape instanceof ConvexPolyhedron && !corners.some((known) => known.distanceTo(at) < slack)) lost++;
    }
  }
  const off = Math.max(drawn.min.distanceTo(solid.min), drawn.max.distanceTo(solid.max));
  return off > 2 * slack || lost > 0 ? { drawn, solid, lost } : undefined;
}

test('every part of a building is solid where it is drawn, and so is what breaks off; nothing unseen stays behind', () => {
  const { frontier, entities, debris, clearDebris, physics } = structureYard();
  buildEveryStructure(frontier);
  const mismatches = new Map<string, object>();
  const compare = (name: string, ...things: Parameters<typeof findMismatch>): void => {
    const mismatch = findMismatch(...things);
    if (mismatch) mismatches.set(name, mismatch);
  };
  let pieces = 0;
  for (const structure of entities) {
    if (!(structure instanceof DestructibleStructure)) continue;
    const { body, parts, kind } = structure;
    for (const { id, m, shape, tag } of [...parts.values()]) {
      if (shape && parts.has(id)) compare(`${kind} ${tag}`, m, body, [shape]);
      structure.release(id);
      const solid = [...parts.values()].flatMap((part) => part.shape ?? []);
      expect(body.shapes, `${kind} without its ${tag}`).toEqual(solid);
      for (const { m: piece, body: loose } of debris) {
        if (!loose) continue;
        physics.sync(piece, loose);
        compare(`loose ${tag} of a ${kind}`, piece, loose, loose.shapes);
        pieces++;
      }
      clearDebris();
    }
  }
  expect(pieces).toBeGreaterThan(300);
  expect([...mismatches]).toEqual([]);
});
