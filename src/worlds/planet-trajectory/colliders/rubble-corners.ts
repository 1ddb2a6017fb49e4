import { type Body, Box, Vec3 } from 'cannon-es';

const HEAVIEST_RUBBLE = 180; // kg
const LARGEST_RUBBLE = 2; // m, bounding radius

/** A small box of rubble stands on the exact ground with its corners, so that a cloud of it asks for no patches. */
export function markRubbleCorners(body: Body): void {
  const { shapes, mass } = body;
  const box = shapes[0];
  const isRubble = body.isDebris && body.debrisRole === 'rubble' && mass > 0 && mass <= HEAVIEST_RUBBLE;
  if (isRubble && body.boundingRadius <= LARGEST_RUBBLE && shapes.length === 1 && box instanceof Box) {
    body.sourceRubbleCorners ??= cornersOf(body, box);
    body.cellTerrainContactOnly = true;
  } else if (body.sourceRubbleCorners) {
    body.sourceRubbleCorners = undefined;
    body.cellTerrainContactOnly = undefined;
  }
}

function cornersOf({ shapeOrientations, shapeOffsets }: Body, { halfExtents: { x, y, z } }: Box): Vec3[] {
  return Array.from({ length: 8 }, (_, index) => {
    const corner = new Vec3(index & 1 ? x : -x, index & 2 ? y : -y, index & 4 ? z : -z);
    return shapeOrientations[0]!.vmult(corner).vadd(shapeOffsets[0]!);
  });
}
