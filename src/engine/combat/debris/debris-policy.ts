import type { Mesh, Object3D } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { DebrisPolicy } from '../../contracts/debris';

/** kg/m³ of a part's box, where its maker says nothing. */
export const USUAL_DENSITY = 70;

/** Whether a fragment is worth a rigid body, and which budget pays for it: read from the marks of its maker. */
export function debrisPolicy(mesh: Object3D, size: Point3): DebrisPolicy {
  const marks = mesh.userData;
  const x = Math.abs(size.x);
  const y = Math.abs(size.y);
  const z = Math.abs(size.z);
  const density: number = marks.debrisDensity ?? USUAL_DENSITY;
  const mass: number = marks.debrisMass ?? x * y * z * density;
  const span = Math.max(x, y, z);
  const isValid = Number.isFinite(span) && Number.isFinite(mass) && mass > 0;
  const isMarkedStructural = marks.fragmentRole === 'structural';

  const isStructural =
    isValid &&
    (isMarkedStructural ||
      Array.isArray(marks.compoundDebris) ||
      marks.sphereRadius > 0 ||
      (density >= 180 && mass >= 70) ||
      (mass >= 180 && span >= 2.5) ||
      mass >= 500);
  const isSolid = (mesh as Mesh).isMesh || marks.compoundDebris || marks.debrisMass || isMarkedStructural;
  const physical =
    isValid &&
    marks.fragmentRole !== 'cosmetic' &&
    !marks.visualOnly &&
    Boolean(isSolid) &&
    (isStructural || (mass >= 55 && Math.min(x, y, z) >= 0.16));

  return {
    role: !physical ? 'cosmetic' : isStructural ? 'structural' : 'rubble',
    mass: isValid ? mass : 0,
    physical,
    span,
    cameraObstacle:
      physical && isStructural && (mass >= 300 || isMarkedStructural || Array.isArray(marks.compoundDebris)),
  };
}
