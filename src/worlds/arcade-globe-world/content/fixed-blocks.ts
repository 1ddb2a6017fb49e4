import { BoxGeometry, Color, InstancedMesh, Matrix4, MeshLambertMaterial, Vector3 } from 'three';
import type { Pose } from '../../../engine/contracts/structure-context';
import type { Triple } from '../../../math/vectors';

export type BlockMesh = InstancedMesh<BoxGeometry, MeshLambertMaterial>;

/** Collects boxes that never move or break, to be drawn in one call. */
export class FixedBlocks {
  private readonly blocks: { matrix: Matrix4; colour: number }[] = [];

  get count(): number {
    return this.blocks.length;
  }

  add({ position, quaternion }: Pose, size: Readonly<Triple>, colour: number): void {
    this.blocks.push({ matrix: new Matrix4().compose(position, quaternion, new Vector3(...size)), colour });
  }

  /** With a box and a material of its own. */
  mesh(name: string): BlockMesh {
    const mesh = new InstancedMesh(new BoxGeometry(), new MeshLambertMaterial(), this.count);
    const tint = new Color();
    for (const [index, { matrix, colour }] of this.blocks.entries()) {
      mesh.setMatrixAt(index, matrix);
      mesh.setColorAt(index, tint.set(colour));
    }
    mesh.name = name;
    mesh.castShadow = true;
    mesh.receiveShadow = true;
    mesh.visible = this.count > 0;
    mesh.computeBoundingSphere();
    return mesh;
  }
}
