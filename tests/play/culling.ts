import { type InstancedMesh, Matrix4, type Mesh, type Object3D, Sphere, Vector3 } from 'three';

/** Vertices of a shape that are looked at. */
const SAMPLES = 60;
/** m */
const SLACK = 0.5;
const matrix = new Matrix4();
const place = new Vector3();
const copy = new Sphere();

/**
 * The renderer measures a thing when it first comes up, and leaves it out whenever that old ball lies beside the picture:
 * whatever has moved out of it vanishes for the player.
 */
export class Culling {
  /** The names of what has left its ball. */
  readonly escaped = new Set<string>();

  look(scene: Object3D): void {
    scene.traverseVisible((node) => {
      const mesh = node as InstancedMesh;
      if (!mesh.isMesh || !mesh.frustumCulled || mesh.layers.mask !== 1) return;
      if (!mesh.geometry.boundingSphere) mesh.geometry.computeBoundingSphere();
      const name = mesh.name || mesh.parent?.name || mesh.geometry.type;
      if (mesh.isInstancedMesh) this.lookAtCopies(mesh, name);
      else this.lookAtShape(mesh, name);
    });
  }

  private lookAtCopies(mesh: InstancedMesh, name: string): void {
    if (!mesh.boundingSphere) mesh.computeBoundingSphere();
    const { center, radius } = mesh.boundingSphere!;
    for (let index = 0; index < mesh.count; index++) {
      mesh.getMatrixAt(index, matrix);
      if (matrix.determinant() === 0) continue;
      copy.copy(mesh.geometry.boundingSphere!).applyMatrix4(matrix);
      if (copy.center.distanceTo(center) > radius + SLACK) this.escaped.add(name);
    }
  }

  private lookAtShape({ geometry, morphTargetInfluences }: Mesh, name: string): void {
    const places = geometry.getAttribute('position');
    if (morphTargetInfluences || 'instanceCount' in geometry) return;
    const { center, radius } = geometry.boundingSphere!;
    const end = Math.min(places.count, geometry.index ? places.count : geometry.drawRange.count);
    for (let vertex = 0; vertex < end; vertex += Math.ceil(end / SAMPLES)) {
      if (place.fromBufferAttribute(places, vertex).distanceTo(center) > radius + SLACK) this.escaped.add(name);
    }
  }
}
