import { BufferAttribute, BufferGeometry, Color, Sphere, SphereGeometry, Vector3 } from 'three';
import type { SourceInfo } from '../../../engine/contracts/original-world';
import type { OriginalWorldChart } from '../../../engine/library';
import { packColour, packedColours, packedNormals, packNormal } from '../../../models/kit/packed-vertices';
import { type CornerGround, GroundCorners, NO_CORNER } from './ground-corners';

/** What the ground's mesh is made from. Places are the flat map's. */
interface MeshedGround extends CornerGround {
  readonly chart: OriginalWorldChart;
  readonly sourceMin: number;
  readonly maxHeight: number;
  readonly exteriorHeight: number;
  heightAt(x: number, z: number): number;
  colorAt(x: number, z: number, height: number, out: Color): Color;
}

/** The whole planet in unshared vertices: the map with its seam in square blocks, then the floor of the open sea. */
export class GroundGeometry extends BufferGeometry {
  /** Vertices of each block, in their order; the last block is the sea floor. */
  readonly blockSizes: number[] = [];
}

/** Squares along a side of a block. */
const BLOCK = 16;
const BACKDROP = { widthSegments: 96, heightSegments: 64, colour: new Color(0.18, 0.28, 0.28) };
/** Under the map the sea floor lies at least so far below its lowest ground, m. */
const BURIED = 100;

const direction = new Vector3();
const colour = new Color();
const place = { x: 0, z: 0 };

export function buildGroundGeometry(ground: MeshedGround, source: SourceInfo): GroundGeometry {
  const { chart } = ground;
  const { cell } = source;
  const [west, north] = [-chart.width / 2 - chart.buffer, -chart.depth / 2 - chart.buffer];
  const [columns, rows] = [Math.ceil((-2 * west) / cell), Math.ceil((-2 * north) / cell)];
  const gridCorners = (columns + 1) * (rows + 1);
  const sphere = new SphereGeometry(1, BACKDROP.widthSegments, BACKDROP.heightSegments);
  const spherePoints = sphere.getAttribute('position');
  const sphereFaces = sphere.getIndex()!.array;
  const mesh = new MeshWriter(ground, gridCorners + spherePoints.count, 6 * columns * rows + sphereFaces.length);

  for (let row = 0; row <= rows; row++) {
    for (let column = 0; column <= columns; column++) {
      const x = west + column * cell;
      const z = north + row * cell;
      mesh.corner(row * (columns + 1) + column, chart.direction(x, z, direction), ground.heightAt(x, z));
    }
  }
  const addFace = (a: number, b: number, c: number, x: number, z: number): void =>
    mesh.face(a, b, c, ground.colorAt(x, z, ground.heightAt(x, z), colour));
  for (let firstRow = 0; firstRow < rows; firstRow += BLOCK) {
    for (let firstColumn = 0; firstColumn < columns; firstColumn += BLOCK) {
      for (let row = firstRow; row < Math.min(rows, firstRow + BLOCK); row++) {
        for (let column = firstColumn; column < Math.min(columns, firstColumn + BLOCK); column++) {
          const corner = row * (columns + 1) + column;
          const opposite = corner + columns + 2;
          addFace(corner, opposite - 1, opposite, west + (column + 1 / 3) * cell, north + (row + 2 / 3) * cell);
          addFace(corner, opposite, corner + 1, west + (column + 2 / 3) * cell, north + (row + 1 / 3) * cell);
        }
      }
      mesh.endBlock();
    }
  }

  for (let point = 0; point < spherePoints.count; point++) {
    direction.fromBufferAttribute(spherePoints, point).normalize();
    const isUnderMap = chart.locate(direction, place) && Math.abs(place.x) <= -west && Math.abs(place.z) <= -north;
    const height = isUnderMap ? Math.min(ground.sourceMin, 0) - BURIED : ground.exteriorHeight;
    mesh.corner(gridCorners + point, direction, height, isUnderMap);
  }
  for (let first = 0; first < sphereFaces.length; first += 3) {
    const [a, b, c] = [sphereFaces[first]!, sphereFaces[first + 1]!, sphereFaces[first + 2]!];
    mesh.face(gridCorners + a, gridCorners + b, gridCorners + c, BACKDROP.colour);
  }
  mesh.endBlock();

  const geometry = mesh.finish();
  geometry.userData.originalWorld = { ...source, gridCell: cell };
  return geometry;
}

/** Takes corners first, then faces between them. */
class MeshWriter {
  private readonly geometry = new GroundGeometry();
  private readonly directions: Float32Array;
  private readonly points: Float32Array;
  private readonly fixed: Uint8Array;
  private readonly cornerOf: Int32Array;
  private readonly positions: Float32Array;
  private readonly normals: BufferAttribute;
  private readonly colours: BufferAttribute;
  private written = 0;
  private blockStart = 0;

  constructor(
    private readonly ground: MeshedGround,
    corners: number,
    vertices: number,
  ) {
    this.directions = new Float32Array(3 * corners);
    this.points = new Float32Array(3 * corners);
    this.fixed = new Uint8Array(corners);
    this.cornerOf = new Int32Array(vertices);
    this.positions = new Float32Array(3 * vertices);
    this.normals = packedNormals(vertices);
    this.colours = packedColours(vertices);
  }

  /** No edit moves a fixed corner. */
  corner(corner: number, unit: Vector3, height: number, isFixed = false): void {
    const { radius, center } = this.ground;
    const at = 3 * corner;
    this.directions[at] = unit.x;
    this.directions[at + 1] = unit.y;
    this.directions[at + 2] = unit.z;
    this.points[at] = center.x + unit.x * (radius + height);
    this.points[at + 1] = center.y + unit.y * (radius + height);
    this.points[at + 2] = center.z + unit.z * (radius + height);
    this.fixed[corner] = Number(isFixed);
  }

  /** On plain numbers: it runs 160 000 times before the first frame. */
  face(a: number, b: number, c: number, paint: Color): void {
    const { points, positions, normals, colours } = this;
    const x1 = points[3 * b]! - points[3 * a]!;
    const y1 = points[3 * b + 1]! - points[3 * a + 1]!;
    const z1 = points[3 * b + 2]! - points[3 * a + 2]!;
    const x2 = points[3 * c]! - points[3 * a]!;
    const y2 = points[3 * c + 1]! - points[3 * a + 1]!;
    const z2 = points[3 * c + 2]! - points[3 * a + 2]!;
    const x = y1 * z2 - z1 * y2;
    const y = z1 * x2 - x1 * z2;
    const z = x1 * y2 - y1 * x2;
    const length = Math.sqrt(x * x + y * y + z * z);
    for (let vertex = 0; vertex < 3; vertex++) {
      const corner = vertex === 0 ? a : vertex === 1 ? b : c;
      const at = 3 * this.written;
      positions[at] = points[3 * corner]!;
      positions[at + 1] = points[3 * corner + 1]!;
      positions[at + 2] = points[3 * corner + 2]!;
      packNormal(normals, this.written, x / length, y / length, z / length);
      packColour(colours, this.written, paint.r, paint.g, paint.b);
      this.cornerOf[this.written++] = this.fixed[corner] ? NO_CORNER : corner;
    }
  }

  endBlock(): void {
    this.geometry.blockSizes.push(this.written - this.blockStart);
    this.blockStart = this.written;
  }

  finish(): GroundGeometry {
    const { geometry, ground } = this;
    geometry.setAttribute('position', new BufferAttribute(this.positions, 3));
    geometry.setAttribute('normal', this.normals);
    geometry.setAttribute('color', this.colours);
    geometry.boundingSphere = new Sphere(ground.center.clone(), ground.radius + ground.maxHeight);
    geometry.userData.globeVertexIndex = new GroundCorners(ground, this.directions, this.cornerOf);
    return geometry;
  }
}
