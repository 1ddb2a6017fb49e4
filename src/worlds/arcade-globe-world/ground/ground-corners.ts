import { type BufferAttribute, type BufferGeometry, Color, Vector3 } from 'three';
import { fileUnder } from '../../../math/maps';
import { cellKey, visitCells } from '../../../math/space-cells';
import { packColour, packNormal } from '../../../models/kit/packed-vertices';
import { sendRange } from '../../../models/kit/send-first';
import type { TerrainEdit } from './terrain-edits';

/** What a corner is taken from again. */
export interface CornerGround {
  readonly radius: number;
  readonly center: Vector3;
  readonly editCell: number;
  h(direction: Vector3): number;
  normalAt(direction: Vector3, out: Vector3): Vector3;
  color(direction: Vector3, height: number, out: Color): Color;
}

/** Marks a vertex that no edit may move. */
export const NO_CORNER = -1;
/** Corners this far beyond an edit's rim are taken again, for their normals; m. */
const BEYOND_RIM = 2;
/** Changed vertices go to the graphics card in runs of so many. */
const RUN = 1536;

const middle = new Vector3();
const direction = new Vector3();
const point = new Vector3();
const normal = new Vector3();
const colour = new Color();

/** The corners of a ground mesh by place. Six vertices share a corner, which is worked out once for all of them. */
export class GroundCorners {
  /** Corners by the cell of their point at sea level. */
  readonly index = new Map<number, number[]>();
  /** The vertices of corner n are those from `firsts[n]` to `firsts[n + 1]`. */
  private readonly firsts: Uint32Array;
  private readonly vertices: Uint32Array;

  /** `normals` holds each corner's unit direction, `cornerOf` each vertex's corner. */
  constructor(
    private readonly ground: CornerGround,
    readonly normals: Float32Array,
    cornerOf: Int32Array,
  ) {
    const corners = normals.length / 3;
    const firsts = new Uint32Array(corners + 1);
    for (let vertex = 0; vertex < cornerOf.length; vertex++) {
      if (cornerOf[vertex] !== NO_CORNER) firsts[cornerOf[vertex]!]!++;
    }
    for (let corner = 0; corner < corners; corner++) {
      if (firsts[corner]! > 0) {
        const { x, y, z } = direction.fromArray(normals, 3 * corner).multiplyScalar(ground.radius);
        fileUnder(this.index, cellKey({ x, y, z }, ground.editCell), corner);
      }
    }
    for (let corner = 1; corner <= corners; corner++) firsts[corner]! += firsts[corner - 1]!;
    this.vertices = new Uint32Array(firsts[corners]!);
    for (let vertex = 0; vertex < cornerOf.length; vertex++) {
      const corner = cornerOf[vertex]!;
      if (corner !== NO_CORNER) this.vertices[--firsts[corner]!] = vertex;
    }
    this.firsts = firsts;
  }

  /** Takes the corners in an edit's reach from the ground again; returns how many vertices that were. */
  rewrite(geometry: BufferGeometry, edit: TerrainEdit): number {
    const { ground, firsts, vertices } = this;
    const attributes = ['position', 'normal', 'color'].map((name) => geometry.getAttribute(name) as BufferAttribute);
    const [positions, normals, colours] = attributes as [BufferAttribute, BufferAttribute, BufferAttribute];
    const cosReach = Math.cos((edit.radius + BEYOND_RIM) / ground.radius);
    const runs = new Set<number>();
    let rewritten = 0;
    middle.copy(edit.normal).multiplyScalar(ground.radius);
    visitCells(middle, middle, edit.radius + BEYOND_RIM + 1, ground.editCell, (key) => {
      for (const corner of this.index.get(key) ?? []) {
        if (direction.fromArray(this.normals, 3 * corner).dot(edit.normal) < cosReach) continue;
        const height = ground.h(direction);
        point.copy(ground.center).addScaledVector(direction, ground.radius + height);
        ground.normalAt(direction, normal);
        ground.color(direction, height, colour);
        for (let entry = firsts[corner]!; entry < firsts[corner + 1]!; entry++) {
          const vertex = vertices[entry]!;
          positions.setXYZ(vertex, point.x, point.y, point.z);
          packNormal(normals, vertex, normal.x, normal.y, normal.z);
          packColour(colours, vertex, colour.r, colour.g, colour.b);
          runs.add(vertex - (vertex % RUN));
          rewritten++;
        }
      }
    });
    for (const first of runs) {
      for (const attribute of attributes) sendRange(attribute, first, Math.min(RUN, attribute.count - first));
    }
    return rewritten;
  }
}
