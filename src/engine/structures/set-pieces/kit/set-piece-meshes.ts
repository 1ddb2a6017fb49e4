import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  Mesh,
  type MeshLambertMaterial,
  type Object3D,
} from 'three';
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js';
import type { Point3, Triple } from '../../../../math/vectors';
import type { FleetForms } from '../../../../models/fleet/fleet-forms';
import type { BodyKit } from '../../../contracts/physics-host';
import { convexToGeometry, structureMaterial } from '../../model/structure-geometry';

/** Shared by all set pieces, never disposed. */
export const SET_PIECE_GEOMETRIES = {
  box: new BoxGeometry(),
  cylinder: new CylinderGeometry(0.5, 0.5, 1, 10),
  cone: new ConeGeometry(0.5, 1, 12),
  icosahedron: new IcosahedronGeometry(1),
} as const;

export const YARD_GEOMETRIES = {
  roundedBox: new RoundedBoxGeometry(1, 1, 1, 1, 0.025),
  cylinder: new CylinderGeometry(0.5, 0.5, 1, 12),
} as const;

/**
 * Adds a part of that size (metres along the geometry's own axes) to the group. With the model forms it is drawn as the
 * one that suits its proportions.
 */
export function addPartMesh(
  group: Object3D,
  colour: number,
  size: Readonly<Triple>,
  position: Readonly<Triple>,
  geometry: BufferGeometry = SET_PIECE_GEOMETRIES.box,
  forms?: FleetForms,
): Mesh<BufferGeometry, MeshLambertMaterial> {
  const [x, y, z] = position;
  const mesh = yardMesh(forms?.fleetForm(formName(geometry, size), geometry) ?? geometry, colour, size, { x, y, z });
  group.add(mesh);
  return mesh;
}

/** Draws a ramp's body as it collides. */
export function addRampMesh(group: Object3D, colour: number, { vertices, faces }: ReturnType<BodyKit['ramp']>): Mesh {
  const geometry = convexToGeometry({ vertices: vertices.map(({ x, y, z }) => [x, y, z] as const), faces });
  const mesh = new Mesh(geometry, structureMaterial(colour, true, 'plates'));
  mesh.receiveShadow = true;
  group.add(mesh);
  return mesh;
}

/** A part of the physics yard; whoever asks for it puts it into the scene. */
export function yardMesh(
  geometry: BufferGeometry,
  colour: number,
  scale: Readonly<Triple>,
  { x, y, z }: Point3,
): Mesh<BufferGeometry, MeshLambertMaterial> {
  const mesh = new Mesh(geometry, structureMaterial(colour));
  mesh.scale.fromArray(scale);
  mesh.position.set(x, y, z);
  mesh.castShadow = true;
  mesh.receiveShadow = true;
  return mesh;
}

function formName(geometry: BufferGeometry, [width, height, depth]: Readonly<Triple>): string {
  if (geometry === SET_PIECE_GEOMETRIES.cylinder) return height < width ? 'wheel' : 'cylinder';
  if (geometry !== SET_PIECE_GEOMETRIES.box) return 'nose';
  if (height < 0.5) return 'panel';
  return depth < 5 && height > 1 ? 'cabin' : 'armor';
}
