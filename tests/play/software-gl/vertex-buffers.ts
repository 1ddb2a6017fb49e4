import type { AttributeReader } from './rasteriser';

interface Buffer {
  bytes: Uint8Array<ArrayBuffer>;
}

interface Pointer {
  readonly buffer: Buffer;
  readonly size: number;
  readonly type: string;
  readonly isNormalised: boolean;
  readonly stride: number;
  readonly offset: number;
}

interface VertexArray {
  readonly pointers: Map<number, Pointer>;
  readonly enabled: Set<number>;
  readonly divisors: Map<number, number>;
  index?: Buffer;
}

const emptyVertexArray = (): VertexArray => ({ pointers: new Map(), enabled: new Set(), divisors: new Map() });

const NUMBERS = {
  BYTE: Int8Array,
  UNSIGNED_BYTE: Uint8Array,
  SHORT: Int16Array,
  UNSIGNED_SHORT: Uint16Array,
  INT: Int32Array,
  UNSIGNED_INT: Uint32Array,
  FLOAT: Float32Array,
  HALF_FLOAT: Uint16Array,
} as const;
const UNITS: Readonly<Record<string, number>> = {
  BYTE: 127,
  UNSIGNED_BYTE: 255,
  SHORT: 32767,
  UNSIGNED_SHORT: 65535,
};
type Numbers = Float32Array | Int8Array | Uint16Array | Uint32Array;

/** What is known of corners and copies, and in which order they are drawn. */
export class VertexBuffers {
  private readonly plainArray = emptyVertexArray();
  private readonly constants = new Map<number, readonly number[]>();
  private readonly buffers = new Map<string, Buffer | null>();
  private vertexArray = this.plainArray;

  createBuffer = (): Buffer => ({ bytes: new Uint8Array() });
  createVertexArray = emptyVertexArray;
  bindVertexArray(array: VertexArray | null): void {
    this.vertexArray = array ?? this.plainArray;
  }
  bindBuffer(target: string, buffer: Buffer | null): void {
    if (target === 'ELEMENT_ARRAY_BUFFER') this.vertexArray.index = buffer ?? undefined;
    else this.buffers.set(target, buffer);
  }
  private bound(target: string): Buffer {
    return target === 'ELEMENT_ARRAY_BUFFER' ? this.vertexArray.index! : this.buffers.get(target)!;
  }
  bufferData(target: string, { buffer, byteOffset, byteLength }: ArrayBufferView): void {
    this.bound(target).bytes = new Uint8Array(buffer as ArrayBuffer, byteOffset, byteLength).slice();
  }
  bufferSubData(target: string, at: number, values: Numbers, first = 0, count = values.length - first): void {
    const { buffer, byteOffset, byteLength, length } = values;
    const unit = byteLength / length;
    this.bound(target).bytes.set(new Uint8Array(buffer, byteOffset + first * unit, count * unit), at);
  }
  enableVertexAttribArray(location: number): void {
    this.vertexArray.enabled.add(location);
  }
  disableVertexAttribArray(location: number): void {
    this.vertexArray.enabled.delete(location);
  }
  vertexAttribDivisor(location: number, divisor: number): void {
    this.vertexArray.divisors.set(location, divisor);
  }
  vertexAttribPointer(
    location: number,
    size: number,
    type: string,
    isNormalised: boolean,
    stride: number,
    offset: number,
  ): void {
    const buffer = this.buffers.get('ARRAY_BUFFER')!;
    this.vertexArray.pointers.set(location, { buffer, size, type, isNormalised, stride, offset });
  }
  vertexAttribIPointer(location: number, size: number, type: string, stride: number, offset: number): void {
    this.vertexAttribPointer(location, size, type, false, stride, offset);
  }
  setConstant(location: number, values: readonly number[]): void {
    this.constants.set(location, values);
  }

  index(type: string): Uint8Array | Uint16Array | Uint32Array {
    const numbers = NUMBERS[type as 'UNSIGNED_INT'];
    const { buffer, byteLength } = this.vertexArray.index!.bytes;
    return new numbers(buffer, 0, byteLength / numbers.BYTES_PER_ELEMENT);
  }

  readerOf(location: number): AttributeReader {
    const { pointers, enabled, divisors } = this.vertexArray;
    const pointer = enabled.has(location) ? pointers.get(location) : undefined;
    if (!pointer) {
      const numbers = this.constants.get(location) ?? [0, 0, 0, 1];
      return { location, numbers, size: numbers.length, stride: 0, offset: 0, scale: 1, divisor: 0 };
    }
    const { buffer, size, type, isNormalised, stride, offset } = pointer;
    const kind = NUMBERS[type as 'FLOAT'];
    const unit = kind.BYTES_PER_ELEMENT;
    return {
      location,
      numbers: new kind(buffer.bytes.buffer, 0, Math.floor(buffer.bytes.byteLength / unit)),
      size,
      stride: (stride || size * unit) / unit,
      offset: offset / unit,
      scale: isNormalised ? 1 / UNITS[type]! : 1,
      divisor: divisors.get(location) ?? 0,
    };
  }
}
