/*
 * Small builders for the meshes of the cell worlds. `addMesh` is the base: it places, scales and
 * attaches a mesh, and the tube and ring helpers only prepare a geometry for it. Geometry and
 * material are used as given, so a caller may pass the same ones to several meshes.
 */
import {
  type BufferGeometry,
  CatmullRomCurve3,
  type Material,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  TorusGeometry,
  TubeGeometry,
  Vector3,
} from 'three';
import { type Triple, toQuadruple, toTriple } from '../../math/vectors';
import { TissueMaterial } from './tissue-material';

/** The same along all axes, or one for each. */
export type Scale = number | Readonly<Triple>;
export type MeshOf<M extends Material> = Mesh<BufferGeometry, M>;

export const ORIGIN: Readonly<Triple> = [0, 0, 0];

/**
 * The default `emissive` is black, so the intensity shows only once a colour is given.
 */
export function cellMaterial(color: number, emissive = 0): TissueMaterial {
  return new TissueMaterial({ color, emissive, emissiveIntensity: 0.24, roughness: 0.48, metalness: 0 });
}

/**
 * Writes into `out` and returns that same vector.
 */
function toScale(scale: Scale, out: Vector3): Vector3 {
  return typeof scale === 'number' ? out.setScalar(scale) : out.set(...scale);
}

export function addMesh<M extends Material>(
  parent: Object3D,
  geometry: BufferGeometry,
  material: M,
  position = ORIGIN,
  scale: Scale = 1,
): MeshOf<M> {
  const mesh = new Mesh(geometry, material);
  mesh.position.set(...position);
  toScale(scale, mesh.scale);
  mesh.receiveShadow = true;
  parent.add(mesh);
  return mesh;
}

/**
 * The curve passes through each of the points, not merely near them.
 */
export function curveThrough(points: readonly Readonly<Triple>[]): CatmullRomCurve3 {
  return new CatmullRomCurve3(points.map((point) => new Vector3(...point)));
}

export function addTube<M extends Material>(
  parent: Object3D,
  points: readonly Readonly<Triple>[],
  radius: number,
  material: M,
): MeshOf<M> {
  // Two segments per point, but at least 24: 5 points still get 24, and 20 points get 40.
  return addMesh(parent, new TubeGeometry(curveThrough(points), Math.max(24, 2 * points.length), radius, 7), material);
}

/** An unlit mark that lies flat on the ground. */
export function addFlatRing(
  parent: Object3D,
  position: Readonly<Triple>,
  radius: number,
  color: number,
): MeshOf<MeshBasicMaterial> {
  const ring = addMesh(parent, new TorusGeometry(radius, 0.13, 6, 48), new MeshBasicMaterial({ color }), position);
  // A torus is built upright around the z axis; a quarter turn about x lays it down.
  ring.rotation.x = Math.PI / 2;
  return ring;
}

/** For reports: how a part stands in its parent. */
export function transformSnapshot({ position, quaternion, scale }: Object3D) {
  return { position: toTriple(position), quaternion: toQuadruple(quaternion), scale: toTriple(scale) };
}

/** `count` things, each made from its index. */
export function listOf<T>(count: number, make: (index: number) => T): T[] {
  return Array.from({ length: count }, (_, index) => make(index));
}
