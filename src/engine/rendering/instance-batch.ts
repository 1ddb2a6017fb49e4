import {
  type BufferAttribute,
  type BufferGeometry,
  type Color,
  DynamicDrawUsage,
  InstancedBufferAttribute,
  InstancedMesh,
  type Material,
  type Matrix4,
  type Object3D,
  Sphere,
} from 'three';
import { sendFirst } from '../../models/kit/send-first';
import { instancedTwin } from './batch-materials';
import { giveDepthMaterial } from './instanced-shadows';

const SMALLEST = 32;

const channels = [0, 0, 0];

/** What all copies of a batch have in common. */
export interface BatchKind {
  readonly geometry: BufferGeometry;
  readonly material: Material;
  readonly receiveShadow: boolean;
  /** The material is a white stand-in, and each copy brings its colour. */
  readonly tinted: boolean;
}

/** An empty mesh with room for so many copies. */
export function batchMesh({ geometry, material, receiveShadow, tinted }: BatchKind, size: number): InstancedMesh {
  const mesh = new InstancedMesh(geometry, tinted ? material : instancedTwin(material), size);
  mesh.instanceMatrix.setUsage(DynamicDrawUsage);
  if (tinted)
    mesh.instanceColor = new InstancedBufferAttribute(new Float32Array(3 * size), 3).setUsage(DynamicDrawUsage);
  mesh.receiveShadow = receiveShadow;
  giveDepthMaterial(mesh);
  // Every copy was culled by itself; without bounds the renderer would work them out to sort by.
  mesh.frustumCulled = false;
  mesh.boundingSphere = new Sphere();
  return mesh;
}

/** Copies of one shape that are written anew for every frame. Those that throw shadows come first. */
export class InstanceBatch {
  private mesh: InstancedMesh;
  private count = 0;
  private casters = 0;
  /** Since the last frame. Most copies stand still and keep their colour, and sending a buffer costs as much as a call. */
  private hasMoved = false;
  private hasNewColours = false;

  constructor(
    private readonly parent: Object3D,
    private readonly kind: BatchKind,
  ) {
    this.mesh = this.makeMesh(SMALLEST);
  }

  /** Makes room for so many copies. */
  begin(copies: number): void {
    this.count = 0;
    if (copies <= this.mesh.instanceMatrix.count) return;
    this.dispose();
    this.mesh = this.makeMesh(2 * copies);
  }

  add(matrix: Matrix4, colour: Color): void {
    const { instanceMatrix, instanceColor } = this.mesh;
    if (overwrite(instanceMatrix, this.count, matrix.elements)) this.hasMoved = true;
    if (instanceColor && overwrite(instanceColor, this.count, colour.toArray(channels))) this.hasNewColours = true;
    this.count++;
  }

  /** The copies so far throw shadows, the further ones don't. */
  endCasters(): void {
    this.casters = this.count;
  }

  show(): void {
    const { mesh, count } = this;
    mesh.count = count;
    mesh.castShadow = this.casters > 0;
    mesh.visible = true;
    if (this.hasMoved) sendFirst(mesh.instanceMatrix, count);
    if (this.hasNewColours && mesh.instanceColor) sendFirst(mesh.instanceColor, count);
    this.hasMoved = this.hasNewColours = false;
  }

  hide(): void {
    this.mesh.visible = false;
  }

  /** Shape and material belong to others. */
  dispose(): void {
    this.mesh.removeFromParent();
    this.mesh.dispose();
  }

  private makeMesh(size: number): InstancedMesh {
    const mesh = batchMesh(this.kind, size);
    mesh.onBeforeShadow = () => {
      mesh.count = this.casters;
    };
    mesh.onAfterShadow = () => {
      mesh.count = this.count;
    };
    this.parent.add(mesh);
    return mesh;
  }
}

/** Writes one item of a buffer, and tells whether it was another before. */
function overwrite({ array }: BufferAttribute, item: number, values: readonly number[]): boolean {
  const start = item * values.length;
  let differs = false;
  for (let index = 0; index < values.length; index++) {
    const value = Math.fround(values[index]!);
    if (array[start + index] === value) continue;
    array[start + index] = value;
    differs = true;
  }
  return differs;
}
