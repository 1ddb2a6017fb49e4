import {
  BoxGeometry,
  DynamicDrawUsage,
  InstancedMesh,
  Matrix4,
  type Mesh,
  MeshLambertMaterial,
  type Object3D,
} from 'three';
import { bakeDetails, type DetailBox, detailBoxes } from './detail-boxes';

/** The boxes of one owner. A map has tens of thousands: their places are worked out when they are written, not kept. */
interface OwnerFittings {
  readonly boxes: readonly DetailBox[];
  /** Where the owner is in the batch's parent. */
  readonly frame: Matrix4;
  /** The place of its first box in the instanced mesh. */
  first: number;
  visible: boolean;
}

const unitBox = new BoxGeometry();
/** White, so that the colours of the instances show as they are. */
const fittingMaterial = new MeshLambertMaterial({ color: 0xffffff, flatShading: true });
const hiddenMatrix = new Matrix4().makeScale(0, 0, 0);
const placed = new Matrix4();

/**
 * Draws the detail boxes of many meshes in one go: those of a structure, whose parts are children of the batch's parent,
 * or with `world` those of props that stand anywhere in the scene. A batch over a world leaves hidden owners out of the
 * drawing, at the next `flush`.
 */
export class FittingsBatch {
  readonly records = new Map<Mesh, OwnerFittings>();
  readonly world: boolean;
  readonly compact: boolean;
  readonly count: number;
  /** Absent when no owner has a box. */
  readonly mesh?: InstancedMesh;
  private dirty = false;

  constructor(
    readonly parent: Object3D,
    owners: readonly Mesh[],
    { world = false } = {},
  ) {
    this.world = world;
    this.compact = world;
    this.count = owners.reduce((sum, owner) => sum + detailBoxes(owner).length, 0);
    if (this.count === 0) return;

    this.mesh = new InstancedMesh(unitBox, fittingMaterial, this.count);
    this.mesh.name = 'model-fittings';
    this.mesh.userData.visualOnly = true;
    this.mesh.receiveShadow = true;
    this.mesh.instanceMatrix.setUsage(DynamicDrawUsage);
    let index = 0;
    for (const owner of owners) {
      const boxes = detailBoxes(owner);
      if (boxes.length === 0) continue;
      const fittings = { boxes: [...boxes], frame: this.frameOf(owner).clone(), first: index, visible: true };
      this.place(this.mesh, fittings);
      this.paint(this.mesh, fittings);
      index += boxes.length;
      this.records.set(owner, fittings);
    }
    this.mesh.computeBoundingSphere();
    parent.add(this.mesh);
  }

  /** Takes over where the owner is now. */
  refresh(owner: Mesh): void {
    const fittings = this.records.get(owner);
    if (!fittings) return;
    fittings.frame.copy(this.frameOf(owner));
    if (this.compact) this.dirty = true;
    else this.write(fittings);
  }

  show(owner: Mesh, visible: boolean): void {
    const fittings = this.records.get(owner);
    if (!fittings || fittings.visible === visible) return;
    fittings.visible = visible;
    if (this.compact) this.dirty = true;
    else this.write(fittings);
  }

  /** The owner leaves the batch and carries its boxes itself from now on. */
  release(owner: Mesh): void {
    if (!this.records.has(owner)) return;
    this.drop(owner);
    bakeDetails(owner);
  }

  /** The owner goes for good, and its boxes with it. */
  drop(owner: Mesh): void {
    this.show(owner, false);
    this.records.delete(owner);
  }

  /** Draws what `show`, `refresh` and `release` changed in a batch over a world. */
  flush(): void {
    if (!this.compact || !this.dirty || !this.mesh) return;
    let drawn = 0;
    for (const fittings of this.records.values()) {
      if (!fittings.visible) continue;
      fittings.first = drawn;
      this.place(this.mesh, fittings);
      this.paint(this.mesh, fittings);
      drawn += fittings.boxes.length;
    }
    this.mesh.count = drawn;
    this.mesh.instanceMatrix.needsUpdate = true;
    if (this.mesh.instanceColor) this.mesh.instanceColor.needsUpdate = true;
    this.dirty = false;
  }

  visible(on: boolean): void {
    if (this.mesh) this.mesh.visible = on;
  }

  dispose(): void {
    this.mesh?.removeFromParent();
    this.mesh?.dispose();
    this.records.clear();
  }

  state(): { boxes: number; visible: number; owners: number; draws: number } {
    const visible = this.mesh?.count ?? 0;
    return { boxes: this.count, visible, owners: this.records.size, draws: visible > 0 ? 1 : 0 };
  }

  private frameOf(owner: Mesh): Matrix4 {
    if (this.world) {
      owner.updateWorldMatrix(true, false);
      return owner.matrixWorld;
    }
    owner.updateMatrix();
    return owner.matrix;
  }

  private write(fittings: OwnerFittings): void {
    if (!this.mesh) return;
    this.place(this.mesh, fittings);
    this.mesh.instanceMatrix.needsUpdate = true;
  }

  private place(mesh: InstancedMesh, { boxes, frame, first, visible }: OwnerFittings): void {
    for (let box = 0; box < boxes.length; box++) {
      mesh.setMatrixAt(first + box, visible ? placed.multiplyMatrices(frame, boxes[box]!.matrix) : hiddenMatrix);
    }
  }

  private paint(mesh: InstancedMesh, { boxes, first }: OwnerFittings): void {
    for (let box = 0; box < boxes.length; box++) mesh.setColorAt(first + box, boxes[box]!.color);
  }
}
