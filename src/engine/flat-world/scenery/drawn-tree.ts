import type { Body } from 'cannon-es';
import type { Mesh } from 'three';
import type { ForestOwner } from './forest-batcher';

/** What leaves, far shadows and the gap in the view need of a tree, on whatever ground it stands. */
export interface DrawnTree extends ForestOwner {
  /** m */
  readonly h: number;
  readonly falling: boolean;
  /** Its meshes, also while the forest draws them. */
  readonly renderParts: readonly Mesh[];
  readonly body?: Body;
  /** What of it still stands. */
  readonly parts: { readonly size: number };
}
