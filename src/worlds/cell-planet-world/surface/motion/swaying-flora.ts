import {
  type BufferGeometry,
  InstancedBufferAttribute,
  InstancedMesh,
  type Material,
  Matrix4,
  type Object3D,
  Vector3,
} from 'three';
import { toTriple } from '../../../../math/vectors';
import { sineHash } from './sine-hash';
import { patchMaterial, SWAY_REACH } from './sway';
import type { TissueWaves } from './tissue-waves';

export interface SwayRecord {
  readonly mesh: InstancedMesh;
  readonly originalGeometry: BufferGeometry;
  readonly originalMaterial: Material;
  readonly originalDepth: Material | undefined;
  readonly geometry: BufferGeometry;
  readonly material: Material;
  readonly depth: Material;
  /** Phase and frequency of each instance. */
  readonly parameters: Float32Array;
}

const SWAYING = new Set(['membrane-fork', 'membrane-fan', 'membrane-hook']);

const matrix = new Matrix4();

function footOf(mesh: InstancedMesh, index: number): Vector3 {
  mesh.getMatrixAt(index, matrix);
  return new Vector3().setFromMatrixPosition(matrix);
}

/** Dresses the tall flora in materials that sway. */
export class SwayingFlora {
  /** By the mesh's id. */
  readonly records = new Map<number, SwayRecord>();

  constructor(private readonly waves: TissueWaves) {}

  /** Takes on what is new under the roots, and lets go of what has left them. */
  scan(roots: readonly Object3D[]): void {
    const found = new Set<number>();
    for (const root of roots) {
      root.traverse((node) => {
        if (!(node instanceof InstancedMesh) || !SWAYING.has(node.name)) return;
        found.add(node.id);
        if (!this.records.has(node.id)) this.adopt(node, node.material);
      });
    }
    for (const [id, record] of this.records) if (!found.has(id)) this.release(record);
  }

  /** One for each plant, which several meshes may draw. */
  bases() {
    const plants = [...this.records.values()].flatMap(({ mesh, parameters }) =>
      Array.from({ length: mesh.count }, (_, index) => {
        const base = toTriple(footOf(mesh, index).applyMatrix4(mesh.matrixWorld));
        const key = [mesh.name, ...base.map((part) => part.toFixed(3))].join(':');
        return { key, base, phase: parameters[2 * index]!, frequency: parameters[2 * index + 1]!, baseWeight: 0 };
      }),
    );
    return [...new Map(plants.map((plant) => [plant.key, plant])).values()];
  }

  private adopt(mesh: InstancedMesh, originalMaterial: Material): void {
    const parameters = new Float32Array(2 * mesh.count);
    for (let index = 0; index < mesh.count; index++) {
      const { x, y, z } = footOf(mesh, index);
      parameters.set([2 * Math.PI * sineHash(x, y, z), 0.72 + 0.65 * sineHash(z, x, y)], 2 * index);
    }
    const geometry = mesh.geometry.clone().setAttribute('cellLifePhase', new InstancedBufferAttribute(parameters, 2));
    geometry.computeBoundingSphere();
    geometry.boundingSphere!.radius += SWAY_REACH;
    const material = patchMaterial(this.waves, originalMaterial);
    const depth = patchMaterial(this.waves);
    const originals = { originalGeometry: mesh.geometry, originalMaterial, originalDepth: mesh.customDepthMaterial };
    this.records.set(mesh.id, { mesh, ...originals, geometry, material, depth, parameters });
    Object.assign(mesh, { geometry, material, customDepthMaterial: depth }).computeBoundingSphere();
  }

  private release(record: SwayRecord): void {
    const { mesh, geometry, material, depth } = record;
    if (mesh.geometry === geometry) {
      mesh.geometry = record.originalGeometry;
      mesh.material = record.originalMaterial;
      mesh.customDepthMaterial = record.originalDepth;
    }
    for (const owned of [geometry, material, depth]) owned.dispose();
    this.records.delete(mesh.id);
  }
}
