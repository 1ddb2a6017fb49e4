import { Box3, type Vector3 } from 'three';

/** One attribute of a vertex and where its numbers begin. */
export interface VertexPart {
  name: string;
  size: number;
  at: number;
}

/** What the vertices of one fracture carry; the position always comes first. */
export interface VertexLayout {
  parts: readonly VertexPart[];
  /** Numbers for one vertex. */
  stride: number;
}

export const partOf = ({ parts }: VertexLayout, name: string): VertexPart | undefined =>
  parts.find((part) => part.name === name);

/** Room that the soups of one model share, and the next model takes over: fresh megabytes cost more than filling them. */
export class SoupStock {
  /** Triangles handed out. */
  count = 0;
  vertices = new Float64Array(0);
  materials = new Uint16Array(0);
  caps = new Uint8Array(0);
  private meshVertices = new Float64Array(0);

  /** The soups that it has served so far are void from now on. */
  reset({ stride }: VertexLayout, triangles: number): void {
    this.count = 0;
    if (this.vertices.length < 3 * stride * triangles) this.vertices = new Float64Array(3 * stride * triangles);
    if (this.materials.length >= triangles) return;
    this.materials = new Uint16Array(triangles);
    this.caps = new Uint8Array(triangles);
  }

  /** Zeros to read one mesh's vertices into; good until the next call. */
  scratch(length: number): Float64Array {
    if (this.meshVertices.length < length) this.meshVertices = new Float64Array(length);
    return this.meshVertices.subarray(0, length).fill(0);
  }
}

/**
 * Loose triangles in world space, three full vertices each. Packed numbers: a boss of 20 000 triangles breaks up within
 * a frame.
 */
export class TriangleSoup {
  count = 0;
  vertices: Float64Array;
  /** Place of each triangle's material in the list of sources. */
  materials: Uint16Array;
  /** 1 for faces that a cut has made. */
  caps: Uint8Array;

  /** With a `stock` it takes that one's next room: a tank has a thousand pieces, and allocating costs more than reading. */
  constructor(
    readonly layout: VertexLayout,
    capacity = 256,
    stock?: SoupStock,
  ) {
    const size = 3 * layout.stride;
    const first = stock?.count ?? 0;
    const end = first + capacity;
    this.vertices = stock?.vertices.subarray(first * size, end * size) ?? new Float64Array(size * capacity);
    this.materials = stock?.materials.subarray(first, end) ?? new Uint16Array(capacity);
    this.caps = stock?.caps.subarray(first, end) ?? new Uint8Array(capacity);
    if (stock) stock.count = end;
  }

  /** Takes the corners from arrays of whole vertices. */
  add(a: ArrayLike<number>, b: ArrayLike<number>, c: ArrayLike<number>, material: number, isCap: boolean): void {
    const { stride } = this.layout;
    const at = this.next(material, isCap);
    this.vertices.set(a, at);
    this.vertices.set(b, at + stride);
    this.vertices.set(c, at + 2 * stride);
  }

  /** Takes the corners by their numbers from one array of whole vertices. */
  addIndexed(source: Float64Array, a: number, b: number, c: number, material: number): void {
    const { stride } = this.layout;
    const at = this.next(material, false);
    const { vertices } = this;
    for (let part = 0; part < stride; part++) {
      vertices[at + part] = source[a * stride + part]!;
      vertices[at + stride + part] = source[b * stride + part]!;
      vertices[at + 2 * stride + part] = source[c * stride + part]!;
    }
  }

  copy(from: TriangleSoup, triangle: number): void {
    const size = 3 * this.layout.stride;
    const isCap = from.caps[triangle] === 1;
    const at = this.next(from.materials[triangle]!, isCap);
    const { vertices } = this;
    const source = from.vertices;
    for (let part = 0, start = triangle * size; part < size; part++) {
      vertices[at + part] = source[start + part]!;
    }
  }

  /** The vertex itself, not a copy. */
  vertex(triangle: number, corner: number): Float64Array {
    const { stride } = this.layout;
    const at = (3 * triangle + corner) * stride;
    return this.vertices.subarray(at, at + stride);
  }

  bounds(out = new Box3()): Box3 {
    const { vertices, layout, count } = this;
    out.makeEmpty();
    const { min, max } = out;
    for (let at = 0; at < 3 * count * layout.stride; at += layout.stride) {
      grow(min, max, vertices[at]!, vertices[at + 1]!, vertices[at + 2]!);
    }
    return out;
  }

  private next(material: number, isCap: boolean): number {
    const triangle = this.count++;
    if (triangle === this.materials.length) this.makeRoom();
    this.materials[triangle] = material;
    this.caps[triangle] = isCap ? 1 : 0;
    return 3 * triangle * this.layout.stride;
  }

  private makeRoom(): void {
    const capacity = 2 * this.materials.length;
    const { vertices, materials, caps } = this;
    this.vertices = new Float64Array(3 * this.layout.stride * capacity);
    this.materials = new Uint16Array(capacity);
    this.caps = new Uint8Array(capacity);
    this.vertices.set(vertices);
    this.materials.set(materials);
    this.caps.set(caps);
  }
}

function grow(min: Vector3, max: Vector3, x: number, y: number, z: number): void {
  if (x < min.x) min.x = x;
  if (y < min.y) min.y = y;
  if (z < min.z) min.z = z;
  if (x > max.x) max.x = x;
  if (y > max.y) max.y = y;
  if (z > max.z) max.z = z;
}

/** Positions closer than this are one point, m. */
const SAME = 1e-6;

/** Numbers points so that equal ones get the same number. */
export class PointNumbers {
  count = 0;
  private mask: number;
  private slots: Int32Array;
  private points: Int32Array;

  constructor(expected = 64) {
    const size = 2 ** Math.ceil(Math.log2(Math.max(16, 2 * expected)));
    this.mask = size - 1;
    this.slots = new Int32Array(size).fill(-1);
    this.points = new Int32Array(3 * (size / 2));
  }

  of(x: number, y: number, z: number): number {
    const kx = Math.round(x / SAME) | 0;
    const ky = Math.round(y / SAME) | 0;
    const kz = Math.round(z / SAME) | 0;
    const { points } = this;
    let slot = this.slotOf(kx, ky, kz);
    for (;;) {
      const known = this.slots[slot]!;
      if (known < 0) break;
      if (points[3 * known] === kx && points[3 * known + 1] === ky && points[3 * known + 2] === kz) return known;
      slot = (slot + 1) & this.mask;
    }
    const number = this.count++;
    this.slots[slot] = number;
    points[3 * number] = kx;
    points[3 * number + 1] = ky;
    points[3 * number + 2] = kz;
    if (2 * this.count >= this.slots.length) this.makeRoom();
    return number;
  }

  private slotOf(kx: number, ky: number, kz: number): number {
    const hash = Math.imul(kx, 73856093) ^ Math.imul(ky, 19349663) ^ Math.imul(kz, 83492791);
    return (hash ^ (hash >>> 15)) & this.mask;
  }

  private makeRoom(): void {
    const { points, count } = this;
    const size = 2 * this.slots.length;
    this.mask = size - 1;
    this.slots = new Int32Array(size).fill(-1);
    this.points = new Int32Array(3 * (size / 2));
    this.points.set(points);
    for (let number = 0; number < count; number++) {
      let slot = this.slotOf(points[3 * number]!, points[3 * number + 1]!, points[3 * number + 2]!);
      while (this.slots[slot]! >= 0) slot = (slot + 1) & this.mask;
      this.slots[slot] = number;
    }
  }
}
