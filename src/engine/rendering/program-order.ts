import type { Material, RenderItem, WebGLRenderer } from 'three';

/** What the renderer keeps for a material that it has drawn or compiled. */
interface MaterialRecord {
  currentProgram?: { id: number };
}

/**
 * three draws opaque things material by material, in the order in which those were made, and so changes the shader
 * program for every other call; each change sends camera and lights anew. This order changes it once for each program.
 */
export function drawByProgram(renderer: Pick<WebGLRenderer, 'properties' | 'setOpaqueSort'>): void {
  const programOf = (material: Material): number =>
    (renderer.properties.get(material) as MaterialRecord).currentProgram?.id ?? 0;

  renderer.setOpaqueSort((a: RenderItem, b: RenderItem) => {
    const layering = a.groupOrder - b.groupOrder || a.renderOrder - b.renderOrder;
    if (layering !== 0) return layering;
    if (a.material === b.material) return a.materialVariant - b.materialVariant || a.z - b.z || a.id - b.id;
    // What leaves no depth would be painted over by all that comes after it.
    const depthless = Number(b.material.depthWrite) - Number(a.material.depthWrite);
    return depthless || programOf(a.material) - programOf(b.material) || a.material.id - b.material.id;
  });
}
