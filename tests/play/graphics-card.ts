import {
  type BufferAttribute,
  DataTexture,
  HalfFloatType,
  type InstancedBufferGeometry,
  type InstancedMesh,
  type InterleavedBuffer,
  type InterleavedBufferAttribute,
  type IUniform,
  type Material,
  type Mesh,
  type Object3D,
} from 'three';
import { getOrMake } from '../../src/math/maps';
import { compileShader } from './compiled-shaders';

type VertexBuffer = BufferAttribute | InterleavedBuffer;

interface DrawnBuffer {
  readonly buffer: VertexBuffer;
  /** The items that are drawn. */
  readonly from: number;
  readonly to: number;
}

function drawnBuffers({ geometry, ...mesh }: Mesh): DrawnBuffer[] {
  const { drawRange, index, attributes } = geometry;
  const { count, instanceMatrix, instanceColor } = mesh as Partial<InstancedMesh>;
  // A plain mesh has a count of 1, whatever its geometry says.
  const instances = (instanceMatrix ? count : (geometry as InstancedBufferGeometry).instanceCount) ?? 1;
  const drawn = (buffer: VertexBuffer): DrawnBuffer => {
    if ('meshPerAttribute' in buffer) return { buffer, from: 0, to: Math.min(buffer.count, instances) };
    // Which corners an index leaves out is not looked into: all have to be right.
    if (index && buffer !== index) return { buffer, from: 0, to: buffer.count };
    return { buffer, from: drawRange.start, to: Math.min(buffer.count, drawRange.start + drawRange.count) };
  };
  const corners = Object.values(attributes) as (BufferAttribute | InterleavedBufferAttribute)[];
  const buffers = [...corners.map((corner) => ('data' in corner ? corner.data : corner)), index];
  return [...buffers, instanceMatrix, instanceColor].filter((buffer) => !!buffer).map(drawn);
}

const told = new WeakMap<Material, IUniform[]>();

/** The images that are computed for a mesh. */
function imagesOf({ material }: Mesh): DataTexture[] {
  return [material].flat().flatMap((one) => {
    const uniforms = getOrMake(told, one, () => Object.values(compileShader(one).uniforms));
    const values = [...Object.values(one), ...uniforms.map(({ value }) => value)];
    return values.filter((value) => value instanceof DataTexture);
  });
}

/** A graphics card goes on drawing what it was sent, whatever has been written into the arrays since. */
export class GraphicsCard {
  /** Meshes of which a frame has shown something old. */
  readonly outdated = new Set<string>();
  private readonly held = new Map<VertexBuffer, { version: number; readonly copy: VertexBuffer['array'] }>();
  private readonly images = new Map<DataTexture, { readonly version: number; readonly copy: Uint8Array }>();
  private frames = 0;

  /** A look at all that it holds is dear, and comes in every so many frames. */
  constructor(private readonly stride = 20) {}

  draw(scene: Object3D): void {
    const isLooking = ++this.frames % this.stride === 0;
    scene.traverseVisible((node) => {
      const mesh = node as Mesh;
      // Lines and points, too.
      if (!mesh.geometry || mesh.layers.mask !== 1) return;
      for (const drawn of drawnBuffers(mesh)) {
        if (drawn.to <= drawn.from) continue;
        const copy = this.take(drawn.buffer);
        if (isLooking && !isSame(copy, drawn))
          this.outdated.add(`${mesh.name || mesh.parent?.name} ${mesh.geometry.type}`);
      }
      for (const image of isLooking ? imagesOf(mesh) : []) {
        if (!this.takeImage(image)) this.outdated.add(`${mesh.name || mesh.parent?.name} ${image.image.width} px`);
      }
    });
  }

  /** False for an image that was never sent, or has changed since. */
  private takeImage(texture: DataTexture): boolean {
    const { version, image, type } = texture;
    const { buffer, byteOffset, byteLength } = image.data as Uint8Array;
    const bytes = new Uint8Array(buffer, byteOffset, byteLength);
    const held = this.images.get(texture);
    // The sea isn't told of craters on high ground.
    if (held?.version === version) return type === HalfFloatType || Buffer.compare(held.copy, bytes) === 0;
    this.images.set(texture, { version, copy: bytes.slice() });
    return version > 0;
  }

  private take(buffer: VertexBuffer): VertexBuffer['array'] {
    const { version, array, updateRanges } = buffer;
    const held = this.held.get(buffer) ?? { version, copy: array.slice() };
    this.held.set(buffer, held);
    if (held.version === version) return held.copy;
    held.version = version;
    if (updateRanges.length === 0) held.copy.set(array);
    for (const { start, count } of updateRanges) held.copy.set(array.subarray(start, start + count), start);
    buffer.clearUpdateRanges();
    return held.copy;
  }
}

function isSame(copy: VertexBuffer['array'], { buffer, from, to }: DrawnBuffer): boolean {
  const size = 'stride' in buffer ? buffer.stride : buffer.itemSize;
  for (let at = from * size; at < to * size; at++) if (!Object.is(copy[at], buffer.array[at])) return false;
  return true;
}
