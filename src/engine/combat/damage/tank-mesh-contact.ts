import { type InstancedMesh, Matrix3, type Mesh, type Object3D, Ray, Vector3 } from 'three';
import { segmentWithinRadius } from '../../../math/segments';
import type { Point3 } from '../../../math/vectors';
import type { CombatTank } from '../../contracts/tank-hit';
import { crossMesh, MeshCrossing } from './mesh-crossing';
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
const ray = new Ray();
const nearest = new MeshCrossing();

function castAtMeshes(node: Object3D, contactDisc: Object3D | undefined): void {
  const { visible, isMesh, userData } = node as Mesh;
  if (!visible || (userData.tankDetail && node.children.length === 0)) return;
  node.updateWorldMatrix(false, false);
  const isArmour = isMesh && !(node as InstancedMesh).isInstancedMesh && !userData.visualOnly && !userData.tankDetail;
  if (isArmour && node !== contactDisc) crossMesh(node as Mesh, ray, nearest);
  for (const child of node.children) castAtMeshes(child, contactDisc);
}

/** The first face of a living tank that a segment meets. */
export function tankMeshContact(tank: CombatTank, a: Point3, b: Point3): TankContact | undefined {
  const rig = rigOf(tank);
  if (!rig?.g?.visible || tank.alive === false) return undefined;
  const { g: group, contact } = rig;
  const { origin, direction } = ray;
  origin.set(a.x, a.y, a.z);
  direction.set(b.x, b.y, b.z).sub(origin);
  const length = direction.length();
  if (length < 1e-8) return undefined;

  group.updateWorldMatrix(true, false);
  centre.setFromMatrixPosition(group.matrixWorld);
  if (!segmentWithinRadius(a, b, centre, REACH * group.matrixWorld.getMaxScaleOnAxis())) return undefined;

  direction.divideScalar(length);
  nearest.mesh = undefined as Mesh | undefined;
  nearest.distance = length;
  castAtMeshes(group, contact);
  const { mesh, point, normal, distance, triangle } = nearest;
  if (!mesh) return undefined;
  return {
    point: point.clone(),
    normal: normal.clone().applyNormalMatrix(toWorld.getNormalMatrix(mesh.matrixWorld)),
    fraction: distance / length,
    mesh,
    triangle,
  };
}
