import type { BufferAttribute, InstancedMesh, InterleavedBufferAttribute, Object3D } from 'three';

/** Knows what the graphics card has been sent of a scene, and tells what has changed since without being sent again. */
export class SentCopies {
  private readonly sent = new WeakMap<object, { readonly version: number; readonly sum: number }>();

  /** The drawn things that would still be shown as they were, seen from a frame's `render`. */
  stale(scene: Object3D): string[] {
    const stale = new Set<string>();
    scene.traverseVisible((node) => {
      const { geometry, instanceMatrix, instanceColor, name, type } = node as InstancedMesh;
      if (!geometry) return;
      const attributes = Object.entries({
        ...geometry.attributes,
        index: geometry.index,
        instanceMatrix,
        instanceColor,
      });
      for (const [kind, attribute] of attributes as [string, BufferAttribute | InterleavedBufferAttribute | null][]) {
        if (!attribute) continue;
        const { array, version } = 'data' in attribute ? attribute.data : attribute;
        let sum = 0;
        for (let at = 0; at < array.length; at++) sum = (31 * sum + 1000 * array[at]!) % 1e9;
        const before = this.sent.get(array);
        if (before?.version !== version) this.sent.set(array, { version, sum });
        else if (before.sum !== sum) stale.add(`${name || type}: ${kind}`);
      }
    });
    return [...stale];
  }
}
