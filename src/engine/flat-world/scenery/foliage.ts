import { type BufferGeometry, InstancedMesh, type Mesh, type MeshLambertMaterial, type Object3D } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import type { DebrisItem } from '../../contracts/debris';
import type { DrawnTree } from './drawn-tree';
import type { PartLook } from './forest-batcher';
import { type HillShade, Leaves } from './leaves';

/** Crowns of one form that can fall or lie about at a time; further ones are bare. */
const LOOSE_CROWNS = 160;
/** m; smaller pieces of a crown's form are flowers. */
const SMALLEST_CROWN = 0.6;

/** The leaves of all trees. They are only drawn: rounds, shadows and debris know the plain forms inside them. */
export class Foliage {
  private readonly leaves: Leaves;
  /** The crowns that have left the forest, by the plain form. */
  private readonly loose = new Map<BufferGeometry, InstancedMesh>();

  constructor(
    scene: Object3D,
    private readonly trees: readonly DrawnTree[],
    private readonly debris: { readonly items: readonly Pick<DebrisItem, 'm' | 'baseScale'>[] },
    private readonly quality: { readonly level: QualityLevel },
    land?: HillShade,
  ) {
    this.leaves = new Leaves(land);
    const { material, forms } = this.leaves;
    for (const [plain, form] of forms) {
      const loose = new InstancedMesh(form.geometry, material, LOOSE_CROWNS);
      loose.name = 'loose-foliage';
      loose.setColorAt(0, material.color);
      loose.receiveShadow = true;
      loose.frustumCulled = false;
      loose.visible = false;
      loose.userData.visualOnly = true;
      scene.add(loose);
      this.loose.set(plain, loose);
    }
  }

  /** How the forest draws a part of that form; nothing for wood. */
  lookOf(plain: BufferGeometry): PartLook | undefined {
    const form = this.leaves.forms.get(plain);
    return form && { geometry: form.geometry, material: this.leaves.material };
  }

  /** Once for each frame; `seconds` of any steady clock move the wind. */
  update(seconds: number): void {
    this.leaves.update(seconds, this.quality.level);
    for (const loose of this.loose.values()) {
      loose.count = 0;
      loose.visible = false;
    }
    for (const tree of this.trees) {
      if (!tree.falling || !tree.alive || !tree.g.visible) continue;
      for (const part of tree.renderParts) this.dress(part);
    }
    for (const { m, baseScale } of this.debris.items)
      if (m.visible && baseScale.x > SMALLEST_CROWN) this.dress(m as Mesh);
  }

  /** What falls or has fallen has left the forest and draws its plain form itself. */
  private dress(mesh: Mesh): void {
    const loose = this.loose.get(mesh.geometry);
    if (!loose || loose.count === LOOSE_CROWNS) return;
    mesh.updateWorldMatrix(true, false);
    loose.setMatrixAt(loose.count, mesh.matrixWorld);
    loose.setColorAt(loose.count++, (mesh.material as MeshLambertMaterial).color);
    loose.visible = true;
    loose.instanceMatrix.needsUpdate = true;
    if (loose.instanceColor) loose.instanceColor.needsUpdate = true;
  }
}
