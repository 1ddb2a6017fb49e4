import type { Body } from 'cannon-es';
import { Vec3 } from 'cannon-es';
import { boxCorners, MarkedBody } from '../../../../engine/library';
import { clamp } from '../../../../math/scalars';
import { copyPoint } from '../../../../math/vectors';
import { addCompound } from '../colliders/collider-shapes';
import { boxVolume, objectCompoundBoxes, toCompoundBox } from '../colliders/compound-boxes';
import type { FractureOptions } from './fracture-options';
import type { NativeFragment } from './native-fragment';

/** kg for each m³ of a piece's box, and the bounds of its mass. */
const MASS = { density: 12, least: 0.6, most: 600 };
const DAMPING = { linearDamping: 0.035, angularDamping: 0.16 };
/** m: a piece of a smaller radius meets neither the tank nor its like. */
const LARGE = 1;
const MEETS_ALL = { collisionFilterGroup: 1, collisionFilterMask: -1 };
const MEETS_SCENERY = { collisionFilterGroup: 4, collisionFilterMask: 1 };

/** A few boxes that stand on the exact ground with their corners. Null for a piece without extent, and for a skin. */
export function createFragmentBody(piece: NativeFragment, { whole, mass, hollow }: FractureOptions): Body | null {
  const { mesh, bounds } = piece;
  if (hollow && piece.materials.some(({ transparent }) => transparent)) return null;
  const boxes = whole ? objectCompoundBoxes(mesh, { maxShapes: 3 }) : [toCompoundBox(bounds)];
  if (boxes.length === 0) return null;
  const body = new MarkedBody({
    mass: mass ?? clamp(MASS.density * boxVolume(bounds), MASS.least, MASS.most),
    ...DAMPING,
    ...(whole || piece.radius > LARGE ? MEETS_ALL : MEETS_SCENERY),
  });
  addCompound(body, boxes);
  copyPoint(mesh.position, body.position);
  copyPoint(piece.v, body.velocity);
  copyPoint(piece.av, body.angularVelocity);
  body.aabbNeedsUpdate = true;
  body.cellNativeDebris = piece;
  body.cellRaycastUsesVisualMesh = true;
  body.cellTerrainContactOnly = true;
  body.cellTerrainSolePoints = boxes.flatMap(({ halfExtents, position }) =>
    boxCorners(copyPoint(halfExtents, new Vec3())).map((corner) => position.clone().add(corner)),
  );
  return body;
}
