import { type InstancedMesh, type Intersection, Matrix3, type Mesh, type Object3D, Raycaster, Vector3 } from 'three';
import { segmentWithinRadius } from '../../../math/segments';
import type { Point3 } from '../../../math/vectors';
import type { CombatTank } from '../../contracts/tank-hit';
import { rigOf } from './tank-combat';

/** Where a segment meets a tank's hull, with the world normal of the struck face. */
export interface TankContact {
  point: Vector3;
  normal: Vector3;
  /** 0..1 along the segment. */
  fraction: number;
  mesh: Mesh;
  triangle: number;
}

/** m from the rig's origin: no tank reaches farther. */
const REACH = 12;

const centre = new Vector3();
const toWorld = new Matrix3();
const caster = new Raycaster();
const found: Intersection[] = [];

function castAtMeshes(node: Object3D, contactDisc: Object3D | undefined): void {
  if (!node.visible) return;
  const { isMesh, userData } = node as Mesh;
  const isArmour = isMesh && !(node as InstancedMesh).isInstancedMesh && !userData.visualOnly && !userData.tankDetail;
  if (isArmour && node !== contactDisc) (node as Mesh).raycast(caster, found);
  for (const child of node.children) castAtMeshes(child, contactDisc);
}

/** The first face of a living tank that a segment meets. */
export function tankMeshContact(tank: CombatTank, a: Point3, b: Point3): TankContact | undefined {
  const rig = rigOf(tank);
  if (!rig?.g?.visible || tank.alive === false) return undefined;
  const { g: group, contact } = rig;
  const { origin, direction } = caster.ray;
  origin.set(a.x, a.y, a.z);
  direction.set(b.x, b.y, b.z).sub(origin);
  const length = direction.length();
  if (length < 1e-8) return undefined;

  group.updateWorldMatrix(true, false);
  centre.setFromMatrixPosition(group.matrixWorld);
  if (!segmentWithinRadius(a, b, centre, REACH * group.matrixWorld.getMaxScaleOnAxis())) return undefined;

  group.updateWorldMatrix(false, true);
  direction.divideScalar(length);
  caster.near = 0;
  caster.far = length;
  castAtMeshes(group, contact);
  let nearest: Intersection | undefined;
  for (const hit of found)
    if (hit.face && hit.distance < (nearest?.distance ?? Number.POSITIVE_INFINITY)) nearest = hit;
  found.length = 0;
  if (!nearest?.face) return undefined;
  const mesh = nearest.object as Mesh;
  return {
    point: nearest.point,
    normal: nearest.face.normal.clone().applyNormalMatrix(toWorld.getNormalMatrix(mesh.matrixWorld)),
    fraction: nearest.distance / length,
    mesh,
    triangle: nearest.faceIndex ?? 0,
  };
}
