/*
 * Builds the pit from a single ground height, taken at its middle, and sizes nearly all of it by
 * the radius. The dome, the DNA and the nucleolus share a sunken group, whereas rim, cover, wall
 * and floor hang directly on the parent, so moving the group leaves the pit itself behind.
 * Materials are gathered along with copies of their first colours, which lets a caller recolour
 * the contents and find the way back.
 */
import {
  BackSide,
  CircleGeometry,
  type Color,
  CylinderGeometry,
  DoubleSide,
  Group,
  type Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { Triple } from '../../../math/vectors';
import { addMesh, cellMaterial, type MeshOf } from '../meshes';
import type { TissueMaterial } from '../tissue-material';
import { createDnaHelix, type DnaHelix } from './dna-helix';
import { type CellShellMaterial, cellShellMaterial, GLASS_ORDER, SHELL_SPHERE } from './shell-material';

/** A round pit in the ground, in which the player's DNA lies under a dome. */
export interface OwnDnaWell {
  readonly group: Group;
  /** The dome. */
  readonly body: MeshOf<CellShellMaterial>;
  /**
   * The dome's half axes as built, a copy that stays put when the mesh is scaled later.
   */
  readonly bodyScale: Vector3;
  readonly dna: DnaHelix;
  readonly nucleolus: MeshOf<TissueMaterial>;
  readonly rim: MeshOf<TissueMaterial>;
  readonly cover: MeshOf<MeshBasicMaterial>;
  readonly wall: Mesh;
  readonly floor: MeshOf<TissueMaterial>;
  /** Of the DNA and the nucleolus, with the colours that they were built in. */
  readonly materials: ReadonlySet<TissueMaterial>;
  readonly baseColours: ReadonlyMap<TissueMaterial, Color>;
  readonly x: number;
  readonly z: number;
  readonly radius: number;
  readonly centre: Vector3;
}

const FACE_UP = -Math.PI / 2;

export function createOwnDnaWell(
  parent: Object3D,
  height: HeightAt,
  { x = -7, z = 20, radius = 4.3 } = {},
): OwnDnaWell {
  const ground = height(x, z);
  const radii = (across: number, up: number, along: number): Triple => [across * radius, up * radius, along * radius];
  const at = (lift: number): Triple => [x, ground + lift, z];

  const group = new Group();
  // The dome's half height is 0.34 radii, so its top stays 0.015 radii below the ground: 6 cm at
  // radius 4.3.
  group.position.set(...at(-0.355 * radius));
  parent.add(group);
  const glass = cellShellMaterial(0x83dba8, { centre: 0.055, rim: 0.46 });
  const body = addMesh(group, SHELL_SPHERE, glass, undefined, radii(0.84, 0.34, 0.84));
  body.renderOrder = GLASS_ORDER.nucleus;
  const dna = createDnaHelix(group, {
    length: 1.4 * radius,
    radius: 0.1 * radius,
    colorA: 0xffedb5,
    colorB: 0xb9ffe1,
    strandRadius: 0.16,
    rungRadius: 0.085,
  });
  dna.group.position.y = 0.235 * radius;
  // The helix stands along y; the quarter turn about z lays it along x, and the smaller angle then
  // swings it round within the level plane.
  dna.group.rotation.set(0, -0.25, -Math.PI / 2);
  const ball = new SphereGeometry(1, 18, 12);
  const yolk = cellMaterial(0xd4d88a, 0x7d7b32);
  const nucleolus = addMesh(group, ball, yolk, radii(-0.42, 0.235, -0.27), radii(0.095, 0.09, 0.1));

  const rim = addMesh(parent, new TorusGeometry(radius, 0.28, 9, 64), cellMaterial(0x9cd5ae, 0x2b5136), at(0.05));
  const film = new MeshBasicMaterial({
    color: 0x70b7a1,
    transparent: true,
    opacity: 0.035,
    side: DoubleSide,
    forceSinglePass: true,
    depthWrite: false,
  });
  const cover = addMesh(parent, new CircleGeometry(radius - 0.1, 64), film, at(0.015));
  cover.renderOrder = GLASS_ORDER.cover;
  // Open at both ends and narrowing downwards. With its middle at −0.36 radii it reaches from the
  // ground to −0.72, and the floor at −0.715 has the same 0.89 radius, so no gap shows between
  // them.
  const shaft = new CylinderGeometry(radius, 0.89 * radius, 0.72 * radius, 64, 1, true);
  // The wall is seen from within, hence only its back faces are drawn.
  const lining = new MeshStandardMaterial({ color: 0x315f52, roughness: 0.7, side: BackSide });
  const wall = addMesh(parent, shaft, lining, at(-0.36 * radius));
  const floor = addMesh(parent, new CircleGeometry(0.89 * radius, 64), cellMaterial(0x193e37), at(-0.715 * radius));
  // Torus and circles are made in the xy plane facing +z; this turn lays them flat, facing up.
  rim.rotation.x = cover.rotation.x = floor.rotation.x = FACE_UP;

  // The rungs share one material, so the set comes to four: two strands, the rungs and the
  // nucleolus.
  const materials = new Set([...dna.parts, nucleolus].map((part) => part.material));
  // Cloned, since the material's own colour object would change along with any recolouring.
  const baseColours = new Map([...materials].map((material) => [material, material.color.clone()]));
  const bodyScale = body.scale.clone();
  // A fixed 1 m below the ground, whatever the radius.
  const centre = new Vector3(...at(-1));
  return {
    group,
    body,
    bodyScale,
    dna,
    nucleolus,
    rim,
    cover,
    wall,
    floor,
    materials,
    baseColours,
    x,
    z,
    radius,
    centre,
  };
}
