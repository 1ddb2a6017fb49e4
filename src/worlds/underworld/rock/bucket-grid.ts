import type { AABB } from 'cannon-es';
import { emptyList } from '../../../math/lists';
import { clamp } from '../../../math/scalars';
import type { Point3, PointXZ } from '../../../math/vectors';

const BUCKET = 64; // m

interface Entry<Item> {
  readonly item: Item;
  /** The last question that found it. */
  asked: number;
}

/** Finds things that never move by the squares of the map that their boxes touch. */
export class BucketGrid<Item> {
  private readonly columns: number;
  private readonly rows: number;
  private readonly buckets: Entry<Item>[][];
  private questions = 0;

  constructor(private readonly map: { readonly half: number; readonly halfZ: number }) {
    this.columns = Math.ceil((2 * map.half) / BUCKET);
    this.rows = Math.ceil((2 * map.halfZ) / BUCKET);
    this.buckets = Array.from({ length: this.columns * this.rows }, () => []);
  }

  /** The box is given by two opposite corners, and grows by the margin, m. */
  add(item: Item, low: Readonly<PointXZ>, high: Readonly<PointXZ>, margin = 0): void {
    const entry = { item, asked: 0 };
    for (let row = this.row(low.z - margin); row <= this.row(high.z + margin); row++) {
      for (let column = this.column(low.x - margin); column <= this.column(high.x + margin); column++) {
        this.buckets[row * this.columns + column]!.push(entry);
      }
    }
  }

  clear(): void {
    for (const bucket of this.buckets) emptyList(bucket);
  }

  at(x: number, z: number): readonly { readonly item: Item }[] {
    return this.buckets[this.row(z) * this.columns + this.column(x)] ?? [];
  }

  /** Fills `out` with whatever may touch the box between two points, grown by the margin; each item once. */
  gather(a: Readonly<PointXZ>, b: Readonly<PointXZ>, margin: number, out: Item[]): Item[] {
    emptyList(out);
    const question = ++this.questions;
    const left = this.column(Math.min(a.x, b.x) - margin);
    const right = this.column(Math.max(a.x, b.x) + margin);
    const bottom = this.row(Math.max(a.z, b.z) + margin);
    for (let row = this.row(Math.min(a.z, b.z) - margin); row <= bottom; row++) {
      for (let column = left; column <= right; column++) {
        const bucket = this.buckets[row * this.columns + column]!;
        for (let index = 0; index < bucket.length; index++) {
          const entry = bucket[index]!;
          if (entry.asked === question) continue;
          entry.asked = question;
          out.push(entry.item);
        }
      }
    }
    return out;
  }

  private column(x: number): number {
    return clamp(Math.floor((x + this.map.half) / BUCKET), 0, this.columns - 1);
  }

  private row(z: number): number {
    return clamp(Math.floor((z + this.map.halfZ) / BUCKET), 0, this.rows - 1);
  }
}

/** Whether the box between two points overlaps a body's bounds. */
export function spansBounds(a: Readonly<Point3>, b: Readonly<Point3>, { lowerBound, upperBound }: AABB): boolean {
  return (
    Math.min(a.y, b.y) <= upperBound.y &&
    Math.max(a.y, b.y) >= lowerBound.y &&
    Math.min(a.x, b.x) <= upperBound.x &&
    Math.max(a.x, b.x) >= lowerBound.x &&
    Math.min(a.z, b.z) <= upperBound.z &&
    Math.max(a.z, b.z) >= lowerBound.z
  );
}
