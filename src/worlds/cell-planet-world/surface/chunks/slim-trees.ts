import { Matrix4, Quaternion, Vector3 } from 'three';
import { clamp } from '../../../../math/scalars';
import type { InteractableEntry } from '../props/interactable-entry';
import type { CellRenderChunks } from './render-chunks';

export interface SlimTree {
  readonly g: InteractableEntry;
  /** m */
  readonly h: number;
  /** The share of its width that is drawn. */
  width: number;
}

const UNTURNED = new Quaternion();

const frame = new Matrix4();
const change = new Matrix4();
const size = new Vector3();

/** Draws trees narrower than they are. Only the sectors' copies change, so rounds and colliders meet the whole tree. */
export class SlimTrees {
  readonly trees: readonly SlimTree[];

  constructor(
    entries: readonly InteractableEntry[],
    private readonly chunks: Pick<CellRenderChunks, 'distort'>,
  ) {
    this.trees = entries.filter(({ kind }) => kind === 'planet-tree').map((g) => ({ g, h: g.height ?? 0, width: 1 }));
  }

  /** In every frame, after the sectors' update: that may have made the copies anew. */
  widen(tree: SlimTree, by: number): void {
    if (tree.width === 1 && by >= 0) return;
    const { position, quaternion = UNTURNED, bindings } = tree.g;
    tree.width = clamp(tree.width + by, 0, 1);
    frame.compose(position, quaternion, size.setScalar(1));
    change.compose(position, quaternion, size.set(tree.width, 1, tree.width)).multiply(frame.invert());
    for (const { mesh, index = 0 } of bindings) this.chunks.distort(mesh, index, change);
  }
}
