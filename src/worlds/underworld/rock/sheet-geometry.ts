import { type BufferGeometry, Color, Float32BufferAttribute, Vector3 } from 'three';
import { ValueNoise } from '../../../math/noise';
import type { CaveSurface } from './cave-surface';

/** What a sheet writes for each of its vertices, in world axes. */
export interface RockVertices {
  position: Float32Array;
  color: Float32Array;
  /** Metres to a deck's open edge; the sheet's layer; for a wall, the diagonal of the map that it runs along (±1). */
  marks: Float32Array;
}

/** All that its triangles depend on. */
export type SheetForm = Pick<CaveSurface, 'nx' | 'ny' | 'look'>;

/** Stands for "no edge anywhere near", m. */
const NO_EDGE = 99;
/** A dent is blackened by up to this share, most of it within that depth (m); in the even gloom its shape alone would not show. */
const SOOT = { share: 0.82, depth: 0.8 } as const;
const BACK_SHADE = 0.72;
/** The back of a slab is this much deeper in its middle, and varies by so much; shares of its depth. */
const BELLY = 0.45;
const ROUGHNESS = 0.7;

const crags = new ValueNoise(17);
const point = new Vector3();
const tint = new Color();

/** Adds the sheet's triangles, cut as the physics cuts them; a slab also gets its back and its rim. */
export function addTriangles({ nx, ny, look }: SheetForm, out: number[]): void {
  const stride = nx + 1;
  const back = stride * (ny + 1);
  for (let row = 0; row < ny; row++) {
    for (let column = 0; column < nx; column++) {
      const a = row * stride + column;
      const b = a + back;
      out.push(a, a + 1, a + stride, a + stride + 1, a + stride, a + 1);
      if (look.slab) out.push(b, b + stride, b + 1, b + stride + 1, b + 1, b + stride);
    }
  }
  if (look.slab) addRim({ nx, ny }, out);
}

/** Between a slab's face and its back. */
export function addRim({ nx, ny }: Pick<CaveSurface, 'nx' | 'ny'>, out: number[]): void {
  const stride = nx + 1;
  const back = stride * (ny + 1);
  let at = 0;
  for (const [step, count] of [
    [1, nx],
    [stride, ny],
    [-1, nx],
    [-stride, ny],
  ] as const) {
    for (let edge = 0; edge < count; edge++, at += step) {
      out.push(at, at + back, at + step, at + step, at + back, at + step + back);
    }
  }
}

/** The face lies exactly on the sheet's data. The back follows it, so that no dent comes through. */
export function writeVertices(sheet: CaveSurface, first: number, { position, color, marks }: RockVertices): void {
  const { nx, ny, data, pos, u } = sheet;
  const { colour, slab, layer = 0, across } = sheet.look;
  const breadth = across && Math.abs(across.dot(u)) > 0.5 ? sheet.width : sheet.height;
  const back = (nx + 1) * (ny + 1);
  const run = sheet.surfaceKind !== 'wall' ? 0 : sheet.normal.x * sheet.normal.z > 0 ? -1 : 1;
  tint.set(colour);
  const write = (vertex: number, shade: number, toEdge: number) => {
    point.toArray(position, 3 * vertex);
    color[3 * vertex] = tint.r * shade;
    color[3 * vertex + 1] = tint.g * shade;
    color[3 * vertex + 2] = tint.b * shade;
    marks[3 * vertex] = toEdge;
    marks[3 * vertex + 1] = layer;
    marks[3 * vertex + 2] = run;
  };
  for (let row = 0, vertex = first; row <= ny; row++) {
    for (let column = 0; column <= nx; column++, vertex++) {
      const height = data[column]![row]!;
      const { x, y, z } = sheet.place(column, row, height, point);
      const soot = SOOT.share * (1 - Math.exp(-(sheet.dents?.[vertex - first] ?? 0) / SOOT.depth));
      write(
        vertex,
        1 - soot,
        across ? breadth / 2 - Math.abs((x - pos.x) * across.x + (z - pos.z) * across.z) : NO_EDGE,
      );
      if (!slab) continue;
      const inward = Math.min(column, row, nx - column, ny - row, 2) / 2;
      const crag = crags.at(0.17 * x + 0.11 * y, 0.17 * z - 0.13 * y) - 0.5;
      const undercut = 0.12 * slab * crags.at(0.4 * z + 0.3 * y, 0.4 * x) * (1 - inward);
      sheet.place(
        column - undercut * Math.sign(2 * column - nx) * 0.5,
        row - undercut * Math.sign(2 * row - ny) * 0.5,
        height - slab * (1 + BELLY * (inward - 0.5) + ROUGHNESS * crag),
        point,
      );
      write(vertex + back, BACK_SHADE, across ? 0.5 * NO_EDGE : NO_EDGE);
    }
  }
}

/** Gives any other geometry in world axes what the rock's material reads. */
export function paintAsRock(geometry: BufferGeometry, colour: number): BufferGeometry {
  const { count } = geometry.getAttribute('position');
  const each = (values: number[]) => new Float32BufferAttribute(Array(count).fill(values).flat(), values.length);
  return geometry.setAttribute('color', each(tint.set(colour).toArray())).setAttribute('sheet', each([NO_EDGE, 0, 0]));
}
