import {
  DynamicDrawUsage,
  InstancedBufferGeometry,
  InstancedInterleavedBuffer,
  InterleavedBufferAttribute,
  Mesh,
  PlaneGeometry,
  ShaderMaterial,
  type ShaderMaterialParameters,
} from 'three';
import { sendFirst } from '../../models/kit/send-first';

/** See-through squares from −1 to 1 in one draw call, in the order of their rows. A row holds a vec4 for each attribute. */
export class QuadRows {
  readonly mesh: Mesh<InstancedBufferGeometry, ShaderMaterial>;
  readonly rows: Float32Array;
  private readonly buffer: InstancedInterleavedBuffer;

  constructor(capacity: number, attributes: readonly string[], shader: ShaderMaterialParameters) {
    const stride = 4 * attributes.length;
    this.rows = new Float32Array(stride * capacity);
    this.buffer = new InstancedInterleavedBuffer(this.rows, stride);
    this.buffer.setUsage(DynamicDrawUsage);
    const square = new PlaneGeometry(2, 2);
    const geometry = new InstancedBufferGeometry();
    geometry.setIndex(square.index).setAttribute('position', square.getAttribute('position'));
    for (const [index, name] of attributes.entries()) {
      geometry.setAttribute(name, new InterleavedBufferAttribute(this.buffer, 4, 4 * index));
    }
    this.mesh = new Mesh(geometry, new ShaderMaterial({ fog: true, transparent: true, depthWrite: false, ...shader }));
    this.mesh.frustumCulled = false;
    this.show(0);
  }

  /** After the first so many rows have been written. */
  show(count: number): void {
    this.mesh.visible = count > 0;
    this.mesh.geometry.instanceCount = count;
    if (count > 0) sendFirst(this.buffer, count);
  }
}
