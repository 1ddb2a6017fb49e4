/*
 * Halves a triangle soup again and again with planes across the axes, capping the holes that the
 * cuts leave. The cutter takes the piece with the longest box diagonal and sends its triangles one
 * by one into two new soups, while the segments lying in the plane gather in an outline. Once all
 * triangles are through, the outline is joined into loops, and each loop is filled with faces for
 * both halves. Vertices travel as whole rows of numbers with the position in the first three, so
 * the other attributes are cut along with it.
 */
import { Box3, ShapeUtils, Vector2, Vector3 } from 'three';
import { PointNumbers, partOf, TriangleSoup, type VertexLayout } from './triangle-soup';

type Axis = 0 | 1 | 2;
type Vertex = ArrayLike<number>;

/** A vertex this close to the plane lies on it, m. */
const ON_PLANE = 1e-8;
/** Squared cross product of what is no triangle any more. */
const FLAT = 1e-18;
/** A piece with no more triangles than this is left whole; neither half may have fewer than the second number. */
const SMALLEST_CUT = 8;
const SMALLEST_HALF = 4;

/**
 * Scratch shared by the functions below. `size` also serves as a plain vector in `hasArea` and
 * `facing`, so its value is lost once a cut begins.
 */
const size = new Vector3();
const box = new Box3();
const first = new Vector3();
const second = new Vector3();

/** Cuts a closed piece across its longest sides until there are so many pieces, or they are too small to cut. */
export function bisectTriangles(piece: TriangleSoup, target: number): TriangleSoup[] {
  const pieces = [piece];
  while (pieces.length < target) {
    const index = longest(pieces);
    const chosen = pieces[index];
    // `longest` gives -1 when every piece is too small, and there is no piece at that index.
    if (!chosen) break;
    const { min, max } = chosen.bounds(box);
    box.getSize(size);
    // Equal sides go to the earlier axis: a box of 2 by 4 by 4 is cut across y.
    const axis: Axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const middle = (min.getComponent(axis) + max.getComponent(axis)) / 2;
    const [below, above] = splitByPlane(chosen, axis, middle);
    // Ends all cutting, not just this piece's: the next round would choose the same piece and the
    // same plane for ever.
    if (below.count < SMALLEST_HALF || above.count < SMALLEST_HALF) break;
    pieces.splice(index, 1, below, above);
  }
  return pieces;
}

function longest(pieces: readonly TriangleSoup[]): number {
  let best = -1;
  let bestLength = -1;
  pieces.forEach((piece, index) => {
    if (piece.count <= SMALLEST_CUT) return;
    const length = piece.bounds(box).getSize(size).length();
    if (length <= bestLength) return;
    best = index;
    bestLength = length;
  });
  return best;
}

/** The halves on either side of a plane across an axis, closed again where they were cut. */
function splitByPlane(piece: TriangleSoup, axis: Axis, value: number): [TriangleSoup, TriangleSoup] {
  const halves: [TriangleSoup, TriangleSoup] = [new TriangleSoup(piece.layout), new TriangleSoup(piece.layout)];
  const outline = new CutOutline();
  for (let triangle = 0; triangle < piece.count; triangle++) cutTriangle(piece, triangle, axis, value, halves, outline);
  for (const loop of outline.loops()) closeLoop(loop, axis, halves, piece.materials[0] ?? 0);
  return halves;
}

function cutTriangle(
  piece: TriangleSoup,
  triangle: number,
  axis: Axis,
  value: number,
  halves: readonly [TriangleSoup, TriangleSoup],
  outline: CutOutline,
): void {
  const { vertices, layout } = piece;
  // The position leads each vertex, so the axis number is also the offset of its coordinate.
  const at = 3 * triangle * layout.stride + axis;
  const a = vertices[at]! - value;
  const b = vertices[at + layout.stride]! - value;
  const c = vertices[at + 2 * layout.stride]! - value;
  // Most triangles lie on one side.
  if ((a < -ON_PLANE && b < -ON_PLANE && c < -ON_PLANE) || (a > ON_PLANE && b > ON_PLANE && c > ON_PLANE)) {
    halves[a < 0 ? 0 : 1].copy(piece, triangle);
    return;
  }
  const heights = [a, b, c];
  const corners = [piece.vertex(triangle, 0), piece.vertex(triangle, 1), piece.vertex(triangle, 2)];
  const sides: [Vertex[], Vertex[]] = [[], []];
  const cuts: Vertex[] = [];
  for (let index = 0; index < 3; index++) {
    const from = corners[index]!;
    const to = corners[(index + 1) % 3]!;
    const here = heights[index]!;
    const there = heights[(index + 1) % 3]!;
    // A corner on the plane belongs to both halves. With heights -1, 0 and 2 the lower side gets
    // the first corner, the second and the cut; the upper gets the second, the third and the same
    // cut.
    if (here <= ON_PLANE) sides[0].push(from);
    if (here >= -ON_PLANE) sides[1].push(from);
    if (Math.abs(here) <= ON_PLANE) cuts.push(from);
    const crosses = (here < -ON_PLANE && there > ON_PLANE) || (here > ON_PLANE && there < -ON_PLANE);
    if (!crosses) continue;
    // Heights -1 and 3 give a share of 0.25. Both ends lie clearly off the plane on opposite
    // sides, so the divisor can't be zero.
    const cut = lerpVertex(from, to, here / (here - there));
    sides[0].push(cut);
    sides[1].push(cut);
    cuts.push(cut);
  }
  const material = piece.materials[triangle]!;
  const isCap = piece.caps[triangle] === 1;
  sides.forEach((side, half) => {
    // A side has up to four corners and is split as a fan, which keeps the winding. Sides with one
    // or two corners add nothing.
    for (let corner = 2; corner < side.length; corner++) {
      const [a, b, c] = [side[0], side[corner - 1], side[corner]] as [Vertex, Vertex, Vertex];
      if (hasArea(a, b, c)) halves[half]?.add(a, b, c, material, isCap);
    }
  });
  // One point means that the triangle only touches the plane, three that it lies in it; neither
  // leaves a segment.
  if (cuts.length === 2) outline.add(cuts[0]!, cuts[1]!);
}

function lerpVertex(a: Vertex, b: Vertex, share: number): Float64Array {
  return Float64Array.from(a, (value, at) => value + (b[at]! - value) * share);
}

function hasArea(a: Vertex, b: Vertex, c: Vertex): boolean {
  const [x, y, z] = [a[0]!, a[1]!, a[2]!];
  first.fromArray(b).sub(second.set(x, y, z));
  second.fromArray(c).sub(size.set(x, y, z));
  return first.cross(second).lengthSq() > FLAT;
}

/** The segments that a cut leaves, to be joined into closed lines. */
class CutOutline {
  private readonly points = new PointNumbers();
  private readonly vertices: Vertex[] = [];
  /**
   * Sets, because two triangles sharing an edge in the plane both report that segment.
   */
  private readonly neighbours: Set<number>[] = [];

  add(a: Vertex, b: Vertex): void {
    const [from, to] = [this.number(a), this.number(b)];
    // Ends that round to one point would make it its own neighbour.
    if (from === to) return;
    this.neighbours[from]?.add(to);
    this.neighbours[to]?.add(from);
  }

  /** Lines that don't close, or enclose nothing, are left out. */
  loops(): Vertex[][] {
    const visited = new Set<number>();
    const loops: Vertex[][] = [];
    for (let start = 0; start < this.vertices.length; start++) {
      if (visited.has(start)) continue;
      const loop = this.walk(start, visited);
      if (loop.length >= 3) loops.push(loop.map((point) => this.vertices[point]!));
    }
    return loops;
  }

  /**
   * Goes from point to point until no unvisited neighbour is left; the line is closed if the start
   * is then next to the last point. The previous point is skipped, or the second point would
   * already seem to close the line. Points of an open line stay visited.
   */
  private walk(start: number, visited: Set<number>): number[] {
    const loop = [start];
    visited.add(start);
    let previous = -1;
    let at = start;
    for (;;) {
      let next: number | undefined;
      let isClosed = false;
      for (const neighbour of this.neighbours[at] ?? []) {
        if (neighbour === previous) continue;
        if (neighbour === start) isClosed = true;
        else if (!visited.has(neighbour)) next ??= neighbour;
      }
      if (next === undefined) return isClosed ? loop : [];
      visited.add(next);
      loop.push(next);
      previous = at;
      at = next;
    }
  }

  private number(vertex: Vertex): number {
    const point = this.points.of(vertex[0]!, vertex[1]!, vertex[2]!);
    // Numbers are given out in sequence, so one equal to the length is new, and it indexes both
    // lists.
    if (point === this.vertices.length) {
      this.vertices.push(vertex);
      this.neighbours.push(new Set());
    }
    return point;
  }
}

/** Lays a face over the hole in either half; each looks away from its half. */
function closeLoop(
  loop: readonly Vertex[],
  axis: Axis,
  halves: readonly [TriangleSoup, TriangleSoup],
  material: number,
): void {
  const across = axis === 0 ? 1 : 0;
  const up = axis === 2 ? 1 : 2;
  const flat = loop.map((vertex) => new Vector2(vertex[across]!, vertex[up]!));
  const faces = ShapeUtils.triangulateShape(flat, []) as [number, number, number][];
  const { layout } = halves[0];
  halves.forEach((half, index) => {
    const outward = index === 0 ? 1 : -1;
    const corners = loop.map((vertex) => capVertex(vertex, layout, axis, outward));
    mapCap(corners, flat, layout);
    for (const [a, b, c] of faces) {
      const [va, vb, vc] = [corners[a], corners[b], corners[c]] as [Vertex, Vertex, Vertex];
      // Both halves share one triangulation, so a face that looks inward has two corners swapped.
      if (facing(va, vb, vc, axis) * outward >= 0) half.add(va, vb, vc, material, true);
      else half.add(va, vc, vb, material, true);
    }
  });
}

function capVertex(vertex: Vertex, layout: VertexLayout, axis: Axis, outward: number): Float64Array {
  // A copy, since the loop's vertex serves both halves and may be a view into the piece's own
  // numbers.
  const corner = Float64Array.from(vertex);
  const normal = partOf(layout, 'normal');
  if (normal) {
    corner.fill(0, normal.at, normal.at + 3);
    corner[normal.at + axis] = outward;
  }
  return corner;
}

/** Stretches the texture over the whole face. */
function mapCap(corners: readonly Float64Array[], flat: readonly Vector2[], layout: VertexLayout): void {
  const uv = partOf(layout, 'uv');
  if (!uv) return;
  const low = flat[0]?.clone() ?? new Vector2();
  const high = low.clone();
  for (const point of flat) {
    low.min(point);
    high.max(point);
  }
  corners.forEach((corner, index) => {
    const { x, y } = flat[index]!;
    // Across a loop from 2 to 6, a point at 3 gets 0.25. The lower limit keeps a loop without
    // width from dividing by zero.
    corner[uv.at] = (x - low.x) / Math.max(1e-6, high.x - low.x);
    corner[uv.at + 1] = (y - low.y) / Math.max(1e-6, high.y - low.y);
  });
}

/**
 * Positive if the triangle's winding looks along the axis, negative if against it.
 */
function facing(a: Vertex, b: Vertex, c: Vertex, axis: Axis): number {
  first.fromArray(b).sub(size.fromArray(a));
  second.fromArray(c).sub(size);
  return first.cross(second).getComponent(axis);
}
