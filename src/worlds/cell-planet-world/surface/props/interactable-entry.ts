import type { Quaternion, Vector3 } from 'three';
import { type BufferGeometry, InstancedMesh, type Material, Matrix4, type Mesh, type Object3D } from 'three';
import type { FractureRecord } from '../fragments/fracture-options';

/** One drawn piece of a prop: a mesh, or one instance of it. */
export interface InteractableBinding {
  readonly mesh: Mesh;
  readonly index?: number;
  /** The instance's matrix; read from the mesh where absent. */
  readonly matrix?: Matrix4;
  /** In place of the mesh's own. A piece that is coloured by its instance needs a material of that colour. */
  readonly geometry?: BufferGeometry;
  readonly material?: Material;
  readonly worldMatrix?: Matrix4;
  /** Nothing can meet it. It vanishes from its batch with the prop, and falls with it, as leaves do. */
  readonly drawnOnly?: boolean;
  /** Drawn only, and too small to be worth a draw call on the falling prop. */
  readonly isTrim?: boolean;
}

interface BrokenProp {
  readonly id: string;
  readonly phase: 'falling';
  readonly fragments: FractureRecord;
}

/** What makes a piece of scenery destructible. */
export interface InteractableEntry {
  readonly id: string;
  readonly kind?: string;
  readonly hp?: number;
  /** The prop's frame, in the world. */
  readonly position: Vector3;
  readonly quaternion?: Quaternion;
  /** m */
  readonly height?: number;
  radius?: number;
  readonly bindings: readonly InteractableBinding[];
  /** The pieces never move and never change their shape. */
  readonly staticGeometry?: boolean;
  /** Its owner moves it; the collider follows. */
  readonly moving?: boolean;
  /** False: a target, but no obstacle. */
  readonly collidable?: boolean;
  /** Pieces, cargo and fallen cells do it no harm, however heavy they are. */
  readonly rammedByTankOnly?: boolean;
  /** Once, when it begins to fall. */
  readonly onBroken?: (info: BrokenProp) => void;
  /** Up to this object the pieces' parents must be visible too. */
  readonly visibilityRoot?: Object3D;
  /** It never replaces an entry that is not virtual. */
  readonly virtual?: boolean;
}

/** A flatter instance is a hidden one. */
const FLAT = 1e-12;

const instance = new Matrix4();

function isMasked({ instanceMatrix: { array: m } }: InstancedMesh, index: number): boolean {
  const at = 16 * index;
  const determinant =
    m[at]! * (m[at + 5]! * m[at + 10]! - m[at + 6]! * m[at + 9]!) -
    m[at + 4]! * (m[at + 1]! * m[at + 10]! - m[at + 2]! * m[at + 9]!) +
    m[at + 8]! * (m[at + 1]! * m[at + 6]! - m[at + 2]! * m[at + 5]!);
  return Math.abs(determinant) < FLAT;
}

export function bindingVisible({ mesh, index = 0 }: InteractableBinding, entry: InteractableEntry): boolean {
  const last = entry.visibilityRoot ?? mesh;
  for (let node: Object3D | null = mesh; node; node = node === last ? null : node.parent) {
    if (!node.visible) return false;
  }
  return !(mesh instanceof InstancedMesh && isMasked(mesh, index));
}

/** Hides the entry's drawn pieces. An instance keeps its place and loses its size. */
export function mask({ bindings }: InteractableEntry): void {
  for (let at = 0; at < bindings.length; at++) {
    const { mesh, index = 0 } = bindings[at]!;
    if (!(mesh instanceof InstancedMesh)) mesh.visible = false;
    else if (!isMasked(mesh, index)) {
      mesh.instanceMatrix.array.fill(0, 16 * index, 16 * index + 12);
      mesh.instanceMatrix.needsUpdate = true;
    }
  }
}

/** The mesh's world matrix is taken as it is. */
export function bindingMatrix({ mesh, index = 0, matrix, worldMatrix }: InteractableBinding, out: Matrix4): Matrix4 {
  if (worldMatrix) return out.copy(worldMatrix);
  if (!(mesh instanceof InstancedMesh)) return out.copy(mesh.matrixWorld);
  if (!matrix) mesh.getMatrixAt(index, instance);
  return out.multiplyMatrices(mesh.matrixWorld, matrix ?? instance);
}
