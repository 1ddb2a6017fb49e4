import { type BufferGeometry, Matrix4, Quaternion, Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import type { Point3 } from '../../../../math/vectors';
import { type CompoundBox, compoundBoxes } from '../colliders/compound-boxes';
import { geometryShapeKey } from '../colliders/shape-key';
import { bindingMatrix, bindingVisible, type InteractableBinding, type InteractableEntry } from './interactable-entry';
import type { FloraSway } from './prop-sources';

const MOST_BOXES = 4;
const ONE = new Vector3(1, 1, 1);

/** The unpatched one, where the mesh sways. */
export function bindingGeometry({ mesh, geometry }: InteractableBinding, sway?: FloraSway): BufferGeometry {
  return geometry ?? sway?.swayOf(mesh)?.originalGeometry ?? mesh.geometry;
}

export function isSolid(binding: InteractableBinding, entry: InteractableEntry): boolean {
  return !binding.drawnOnly && bindingVisible(binding, entry);
}

/** Which of a prop's pieces can be met, and in which shapes. Looking again builds nothing while that stays the same. */
export class PropSignature {
  /** Grows with every change. */
  revision = 0;
  /** The shape key of each binding; empty for one that can't be met. */
  private readonly keys: string[] = [];

  look(entry: InteractableEntry, sway?: FloraSway): number {
    const { keys } = this;
    const { bindings } = entry;
    let isSame = keys.length === bindings.length;
    for (let at = 0; at < bindings.length; at++) {
      const binding = bindings[at]!;
      const key = isSolid(binding, entry) ? geometryShapeKey(bindingGeometry(binding, sway)) : '';
      if (key === keys[at]) continue;
      keys[at] = key;
      isSame = false;
    }
    if (isSame) return this.revision;
    keys.length = bindings.length;
    return ++this.revision;
  }
}

/** A few boxes round the pieces that can be met, in the entry's frame; upright on the planet where it has no turn. */
export function simpleShape(entry: InteractableEntry, planetCentre: Readonly<Point3>, sway?: FloraSway) {
  const position = entry.position.clone();
  const quaternion =
    entry.quaternion?.clone() ??
    new Quaternion().setFromUnitVectors(UP, position.clone().sub(planetCentre).normalize());
  const toFrame = new Matrix4().compose(position, quaternion, ONE).invert();
  const pieces = entry.bindings
    .filter((binding) => isSolid(binding, entry))
    .map((binding) => {
      binding.mesh.updateWorldMatrix(true, false);
      const matrix = bindingMatrix(binding, new Matrix4()).premultiply(toFrame);
      return { geometry: bindingGeometry(binding, sway), matrix };
    });
  const shapes: CompoundBox[] = compoundBoxes(pieces, { maxShapes: MOST_BOXES });
  return { position, quaternion, shapes };
}
