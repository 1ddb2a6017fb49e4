/*
 * Turns flow vesicles into registry entries with two bindings, shell and core, and moves those
 * entries along with the drawn shell. An entry is built once with an empty pose, so followVesicle
 * has to run before its position means anything.
 */
import { Color, type InstancedMesh, Matrix4, Quaternion, Vector3 } from 'three';
import { copyMaterial } from '../../../../engine/library';
import { bindingMatrix, type InteractableBinding, type InteractableEntry } from './interactable-entry';
import type { VesicleFlow } from './prop-sources';

const VESICLE = { kind: 'surface-vesicle', hp: 18, height: 1.5, radius: 1, moving: true, collidable: false };

const toWorld = new Matrix4();
const scale = new Vector3();

/** One that is shot falls in the colour that its lane has given it. */
function bindingOf(mesh: InstancedMesh, index: number): InteractableBinding {
  const tint = new Color();
  mesh.getColorAt(index, tint);
  // A mesh may have one material or an array; flat makes both a list, and the first is copied.
  return { mesh, index, material: copyMaterial({ source: [mesh.material].flat()[0]!, tint }) };
}

export function flowEntry({ flowItems, flowShell, flowCore }: VesicleFlow, index: number): InteractableEntry {
  return {
    ...VESICLE,
    id: `life-flow-${flowItems[index]!.lane.id}-${index}`,
    position: new Vector3(),
    quaternion: new Quaternion(),
    bindings: [bindingOf(flowShell, index), bindingOf(flowCore, index)],
  };
}

/** Puts a vesicle's entry where its shell is drawn. */
export function followVesicle({ bindings, position, quaternion }: InteractableEntry): void {
  // Position and quaternion are overwritten in place; the scale is discarded.
  bindingMatrix(bindings[0]!, toWorld).decompose(position, quaternion!, scale);
}
