/** What the registry of props reads of those who draw them. */

import type { BufferAttribute, BufferGeometry, Material, Mesh, Object3D, Vector3 } from 'three';
import type { CellPlanetLifeMotion } from '../motion/life-motion';
import type { InteractableEntry } from './interactable-entry';

export interface FloraSway {
  /** What a swaying mesh wore before it was patched; nothing for any other mesh. */
  swayOf(mesh: Mesh): { readonly originalGeometry: BufferGeometry; readonly originalMaterial: Material } | undefined;
  /** Writes the vertices of one instance as the shader has them now. `origin` is its foot, in the world. */
  swayVertices(mesh: Mesh, index: number, origin: Vector3, rest: BufferAttribute, out: BufferAttribute): void;
}

/** Vesicle k is instance k of both meshes. */
export type VesicleFlow = Pick<CellPlanetLifeMotion, 'flowItems' | 'flowShell' | 'flowCore'>;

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
