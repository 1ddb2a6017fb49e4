import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  SphereGeometry,
  TetrahedronGeometry,
} from 'three';
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js';
import { getOrMake } from '../../math/maps';

/** A mesh of a unit geometry: scaled to its size in metres, placed, and added to the parent when there is one. */
export type FlatMesh = (
  geometry: BufferGeometry,
  colour: number,
  sx: number,
  sy: number,
  sz: number,
  x: number,
  y: number,
  z: number,
  parent?: Object3D,
) => Mesh;

/** What the procedural tank is built with. */
export interface MeshKit {
  M: FlatMesh;
  GEO: Readonly<Record<'box' | 'bevel' | 'cyl' | 'cyl6', BufferGeometry>>;
}

export type GeometryKit = Readonly<
  Record<'box' | 'bevel' | 'cyl' | 'cyl6' | 'cone' | 'pyr' | 'ico' | 'rock' | 'sph' | 'tet', BufferGeometry>
>;

export interface DrawingKit {
  /** Shared unit geometries, never disposed. */
  geometryKit: GeometryKit;
  /** One flat-shaded material per colour, shared by every mesh of that colour. */
  flatMaterial(colour: number): MeshStandardMaterial;
  flatMesh: FlatMesh;
  /** The same meshes and geometries as the tank builder takes them. */
  meshKit: MeshKit;
}

/** Everything built from plain parts shares the geometries and materials of one kit. */
export function createMeshKit({ shadows = true } = {}): DrawingKit {
  const geometryKit: GeometryKit = {
    box: new BoxGeometry(),
    bevel: new RoundedBoxGeometry(1, 1, 1, 1, 0.015),
    cyl: new CylinderGeometry(0.5, 0.5, 1, 12),
    cyl6: new CylinderGeometry(0.5, 0.5, 1, 6),
    cone: new ConeGeometry(0.5, 1, 7),
    pyr: new ConeGeometry(Math.SQRT1_2, 1, 4),
    ico: new IcosahedronGeometry(0.5, 0),
    rock: new IcosahedronGeometry(0.5, 1),
    sph: new SphereGeometry(0.5, 10, 8),
    tet: new TetrahedronGeometry(0.6),
  };
  const materials = new Map<number, MeshStandardMaterial>();

  const flatMaterial = (color: number): MeshStandardMaterial =>
    getOrMake(materials, color, () => new MeshStandardMaterial({ color, flatShading: true, roughness: 0.82 }));

  const flatMesh: FlatMesh = (geometry, colour, sx, sy, sz, x, y, z, parent) => {
    const mesh = new Mesh(geometry, flatMaterial(colour));
    mesh.scale.set(sx, sy, sz);
    mesh.position.set(x, y, z);
    mesh.castShadow = shadows;
    mesh.receiveShadow = shadows;
    parent?.add(mesh);
    return mesh;
  };

  return { geometryKit, flatMaterial, flatMesh, meshKit: { M: flatMesh, GEO: geometryKit } };
}
