/** What the registry of props reads of those who draw them. */

import type { BufferAttribute, BufferGeometry, InstancedMesh, Material, Mesh, Object3D, Vector3 } from 'three';
import type { InteractableEntry } from './interactable-entry';

export interface FloraSway {
  /** What a swaying mesh wore before it was patched; nothing for any other mesh. */
  swayOf(mesh: Mesh): { readonly originalGeometry: BufferGeometry; readonly originalMaterial: Material } | undefined;
  /** Writes the vertices of one instance as the shader has them now. `origin` is its foot, in the world. */
  swayVertices(mesh: Mesh, index: number, origin: Vector3, rest: BufferAttribute, out: BufferAttribute): void;
}

/** Vesicle k is instance k of both meshes. */
export interface VesicleFlow {
  readonly flowItems: readonly { readonly lane: { readonly id: string } }[];
  readonly flowShell: InstancedMesh;
  readonly flowCore: InstancedMesh;
}

export interface FloraArt {
  setDestroyedIds(ids: ReadonlySet<string>): void;
  getEntries(): readonly InteractableEntry[];
  /** Of an art that grows its entries only where somebody asks. */
  queryEntries?(point: Vector3, radius: number): readonly InteractableEntry[];
}

export interface PropSources {
  readonly art?: FloraArt;
  readonly globalArt?: FloraArt;
  readonly lifeMotion?: FloraSway & VesicleFlow;
  /** Every mesh under its root is a seam. */
  readonly biogeography?: { readonly root: Object3D };
}

/** A district's group holds its instanced meshes under the names in `scene-props.ts`. */
export interface LandscapeDistrict {
  readonly location: { readonly id: string; readonly kind: string };
  readonly group: Object3D;
}
