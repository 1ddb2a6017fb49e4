import type {
  BufferAttribute,
  InstancedMesh,
  InterleavedBuffer,
  InterleavedBufferAttribute,
  Mesh,
  Object3D,
} from 'three';

type Buffer = BufferAttribute | InterleavedBuffer;

interface DrawnBuffer {
  readonly buffer: Buffer;
  /** The items that are drawn. */
  readonly from: number;
  readonly to: number;
}

function drawnBuffers({ geometry, ...mesh }: Mesh): DrawnBuffer[] {
  const { drawRange, index, attributes } = geometry;
  const { count, instanceMatrix, instanceColor } = mesh as Partial<InstancedMesh>;
  const instances = count ?? ('instanceCount' in geometry ? (geometry.instanceCount as number) : 1);
  const drawn = (buffer: Buffer): DrawnBuffer => {
    if ('meshPerAttribute' in buffer) return { buffer, from: 0, to: instances };
    // Which corners an index leaves out is not looked into: all have to be right.
    if (index && buffer !== index) return { buffer, from: 0, to: buffer.count };
    return { buffer, from: drawRange.start, to: Math.min(buffer.count, drawRange.start + drawRange.count) };
  };
  const corners = Object.values(attributes) as (BufferAttribute | InterleavedBufferAttribute)[];
  const buffers = [...corners.map((corner) => ('data' in corner ? corner.data : corner)), index];
  return [...buffers, instanceMatrix, instanceColor].filter((buffer) => !!buffer).map(drawn);
}

/** A graphics card goes on drawing what it was sent, whatever has been written into the arrays since. */
export class GraphicsCard {
  /** Meshes of which a frame has shown something old. */
  readonly outdated = new Set<string>();
  private readonly held = new Map<Buffer, { version: number; readonly copy: Buffer['array'] }>();
  private frames = 0;

  /** A look at all that it holds is dear, and comes in every so many frames. */
  constructor(private readonly stride = 20) {}

  draw(scene: Object3D): void {
    const isLooking = ++this.frames % this.stride === 0;
    scene.traverseVisible((node) => {
      const mesh = node as Mesh;
      if (!mesh.isMesh || mesh.layers.mask !== 1) return;
      for (const drawn of drawnBuffers(mesh)) {
        if (drawn.to <= drawn.from) continue;
        const copy = this.take(drawn.buffer);
        if (isLooking && !isSame(copy, drawn))
          this.outdated.add(`${mesh.name || mesh.parent?.name} ${mesh.geometry.type}`);
      }
    });
  }

  private take(buffer: Buffer): Buffer['array'] {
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

function isSame(copy: Buffer['array'], { buffer, from, to }: DrawnBuffer): boolean {
  const size = 'stride' in buffer ? buffer.stride : buffer.itemSize;
  for (let at = from * size; at < to * size; at++) if (!Object.is(copy[at], buffer.array[at])) return false;
  return true;
}
