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
  /** The place of each box in the instanced mesh. */
  readonly slots: number[];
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
  /** Of the boxes in the order of the instanced mesh, the broadest first, once it is known; m. */
  private breadths?: readonly number[];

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
      const slots = boxes.map(() => index++);
      const fittings = { boxes: [...boxes], frame: this.frameOf(owner).clone(), slots, visible: true };
      this.place(this.mesh, fittings);
      this.paint(this.mesh, fittings);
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
      for (let box = 0; box < fittings.slots.length; box++) fittings.slots[box] = drawn++;
      this.place(this.mesh, fittings);
      this.paint(this.mesh, fittings);
    }
    this.mesh.count = drawn;
    this.mesh.instanceMatrix.needsUpdate = true;
    if (this.mesh.instanceColor) this.mesh.instanceColor.needsUpdate = true;
    this.dirty = false;
  }

  visible(on: boolean): void {
    if (this.mesh) this.mesh.visible = on;
  }

  /** Leaves out what is thinner than this, m: from afar most boxes are thinner than a pixel. Not for a batch over a world. */
  showDownTo(breadth: number): void {
    if (!this.mesh) return;
    this.breadths ??= this.sortByBreadth(this.mesh);
    const { breadths } = this;
    let count = Math.min(this.mesh.count, breadths.length);
    while (count > 0 && breadths[count - 1]! < breadth) count--;
    while (count < breadths.length && breadths[count]! >= breadth) count++;
    this.mesh.count = count;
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

  private sortByBreadth(mesh: InstancedMesh): number[] {
    const all = [...this.records.values()].flatMap((fittings) =>
      fittings.boxes.map((box, index) => {
        const { elements } = placed.multiplyMatrices(fittings.frame, box.matrix);
        const sides = [0, 4, 8].map((axis) => Math.hypot(elements[axis]!, elements[axis + 1]!, elements[axis + 2]!));
        return { fittings, index, breadth: sides.sort((a, b) => b - a)[1]! };
      }),
    );
    all.sort((a, b) => b.breadth - a.breadth);
    all.forEach(({ fittings, index }, slot) => {
      fittings.slots[index] = slot;
    });
    for (const fittings of this.records.values()) {
      this.place(mesh, fittings);
      this.paint(mesh, fittings);
    }
    mesh.instanceMatrix.needsUpdate = true;
    if (mesh.instanceColor) mesh.instanceColor.needsUpdate = true;
    return all.map(({ breadth }) => breadth);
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

  private place(mesh: InstancedMesh, { boxes, frame, slots, visible }: OwnerFittings): void {
    for (let box = 0; box < boxes.length; box++) {
      mesh.setMatrixAt(slots[box]!, visible ? placed.multiplyMatrices(frame, boxes[box]!.matrix) : hiddenMatrix);
    }
  }

  private paint(mesh: InstancedMesh, { boxes, slots }: OwnerFittings): void {
    for (let box = 0; box < boxes.length; box++) mesh.setColorAt(slots[box]!, boxes[box]!.color);
  }
}
