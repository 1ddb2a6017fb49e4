import {
  type BufferAttribute,
  type BufferGeometry,
  Color,
  type InstancedMesh,
  type InterleavedBufferAttribute,
  type Material,
  Matrix3,
  Matrix4,
  type Mesh,
  type Object3D,
  type SkinnedMesh,
  Vector3,
} from 'three';
import { refreshWorldMatrices } from '../../../models/kit/world-matrices';
import { PointNumbers, partOf, TriangleSoup, type VertexLayout, type VertexPart } from './triangle-soup';

/** A material of the model, with the colour of the instance that wears it. */
export interface MaterialSource {
  source: Material;
  tint?: Color;
}

/** One drawn thing: a mesh, or one instance of it. */
interface Drawn {
  mesh: Mesh;
  matrix: Matrix4;
  geometry: BufferGeometry;
  materials: readonly Material[];
  tint?: Color;
}

export interface MeshChoice {
  /** Only this instance of instanced meshes. */
  instanceIndex?: number;
  materialFor?(mesh: Mesh): Material | Material[];
  geometryForMesh?(mesh: Mesh): BufferGeometry;
}

export interface ModelTriangles {
  layout: VertexLayout;
  materials: MaterialSource[];
  /** Each holds what hangs together. */
  pieces: TriangleSoup[];
  /** Of the model, all together. */
  count: number;
}

/** They mean nothing without the skeleton. */
const SKIN_ATTRIBUTES = new Set(['skinIndex', 'skinWeight']);
/** Flatter instances are hidden ones. */
const FLAT = 1e-12;

const place = new Vector3();
const toWorld = new Matrix3();

/** Reads every visible mesh of a model into loose pieces in world space. */
export function readModel(model: Object3D, choice: MeshChoice = {}): ModelTriangles {
  refreshWorldMatrices(model);
  const drawn: Drawn[] = [];
  model.traverse((node) => {
    if ((node as Mesh).isMesh && node.visible) collect(node as Mesh, choice, drawn);
  });
  const layout = layoutOf(drawn.map(({ geometry }) => geometry));
  const materials: MaterialSource[] = [];
  const pieces: TriangleSoup[] = [];
  let count = 0;
  for (const part of drawn) {
    const soup = readTriangles(part, layout, materials.length);
    for (const source of part.materials) materials.push({ source, tint: part.tint });
    count += soup.count;
    pieces.push(...splitConnected(soup));
  }
  return { layout, materials, pieces, count };
}

function collect(mesh: Mesh, { instanceIndex, materialFor, geometryForMesh }: MeshChoice, drawn: Drawn[]): void {
  (mesh as SkinnedMesh).skeleton?.update();
  const geometry = geometryForMesh?.(mesh) ?? mesh.geometry;
  const materials = [materialFor?.(mesh) ?? mesh.material].flat();
  if (!geometry.getAttribute('position')) return;
  const { isInstancedMesh, count, instanceColor } = mesh as InstancedMesh;
  if (!isInstancedMesh) {
    drawn.push({ mesh, matrix: mesh.matrixWorld, geometry, materials });
    return;
  }
  const from = instanceIndex ?? 0;
  const to = instanceIndex === undefined ? count : instanceIndex + 1;
  for (let index = from; index < to; index++) {
    const matrix = new Matrix4();
    (mesh as InstancedMesh).getMatrixAt(index, matrix);
    if (Math.abs(matrix.determinant()) < FLAT) continue;
    const tint = instanceColor ? new Color() : undefined;
    if (tint) (mesh as InstancedMesh).getColorAt(index, tint);
    drawn.push({ mesh, matrix: matrix.premultiply(mesh.matrixWorld), geometry, materials, tint });
  }
}

function layoutOf(geometries: readonly BufferGeometry[]): VertexLayout {
  const parts: VertexPart[] = [
    { name: 'position', size: 3, at: 0 },
    { name: 'normal', size: 3, at: 3 },
  ];
  let stride = 6;
  for (const { attributes } of geometries) {
    for (const [name, attribute] of Object.entries(attributes)) {
      const isInstanced = 'isInstancedBufferAttribute' in attribute;
      if (isInstanced || SKIN_ATTRIBUTES.has(name) || parts.some((part) => part.name === name)) continue;
      parts.push({ name, size: attribute.itemSize, at: stride });
      stride += attribute.itemSize;
    }
  }
  return { parts, stride };
}

function readTriangles(drawn: Drawn, layout: VertexLayout, firstMaterial: number): TriangleSoup {
  const { geometry, matrix, materials } = drawn;
  const vertices = readVertices(drawn, layout);
  const { index, groups } = geometry;
  const corners = index?.count ?? geometry.getAttribute('position').count;
  const soup = new TriangleSoup(layout, Math.max(1, Math.floor(corners / 3)));
  const corner = (at: number): Float64Array => {
    const start = (index ? index.getX(at) : at) * layout.stride;
    return vertices.subarray(start, start + layout.stride);
  };
  // A mirrored mesh would show its inner sides.
  const isMirrored = matrix.determinant() < 0;
  const hasNormals = geometry.getAttribute('normal') !== undefined;
  for (let at = 0; at + 2 < corners; at += 3) {
    const group =
      materials.length > 1 ? groups.find(({ start, count }) => at >= start && at < start + count) : undefined;
    const material = firstMaterial + Math.min(group?.materialIndex ?? 0, materials.length - 1);
    const [b, c] = isMirrored ? [corner(at + 2), corner(at + 1)] : [corner(at + 1), corner(at + 2)];
    soup.add(corner(at), b, c, material, false);
    if (!hasNormals) flattenNormals(soup, soup.count - 1);
  }
  return soup;
}

/** Every vertex once, in world space. */
function readVertices({ mesh, geometry, matrix }: Drawn, { parts, stride }: VertexLayout): Float64Array {
  const { count } = geometry.getAttribute('position');
  const vertices = new Float64Array(count * stride);
  toWorld.getNormalMatrix(matrix);
  for (const { name, size, at } of parts) {
    const attribute = geometry.getAttribute(name) as BufferAttribute | InterleavedBufferAttribute | undefined;
    if (!attribute) {
      if (name === 'color') for (let row = at; row < vertices.length; row += stride) vertices.fill(1, row, row + size);
      continue;
    }
    for (let vertex = 0; vertex < count; vertex++) {
      const to = vertex * stride + at;
      if (name === 'position') {
        mesh.getVertexPosition(vertex, place).applyMatrix4(matrix).toArray(vertices, to);
      } else if (name === 'normal') {
        place.fromBufferAttribute(attribute, vertex).applyMatrix3(toWorld).normalize().toArray(vertices, to);
      } else {
        for (let part = 0; part < size; part++) vertices[to + part] = attribute.getComponent(vertex, part);
      }
    }
  }
  return vertices;
}

const edge = new Vector3();
const otherEdge = new Vector3();

function flattenNormals(soup: TriangleSoup, triangle: number): void {
  const [a, b, c] = [soup.vertex(triangle, 0), soup.vertex(triangle, 1), soup.vertex(triangle, 2)];
  place.fromArray(a);
  edge.fromArray(b).sub(place);
  otherEdge.fromArray(c).sub(place);
  edge.cross(otherEdge).normalize();
  const at = partOf(soup.layout, 'normal')?.at ?? 3;
  for (const corner of [a, b, c]) edge.toArray(corner, at);
}

/** Triangles that share a point belong together; the pieces come in the order of their first triangles. */
function splitConnected(soup: TriangleSoup): TriangleSoup[] {
  const { count, layout, vertices } = soup;
  const parent = Int32Array.from({ length: count }, (_, triangle) => triangle);
  const rootOf = (triangle: number): number => {
    let at = triangle;
    while (parent[at] !== at) {
      parent[at] = parent[parent[at]!]!;
      at = parent[at]!;
    }
    return at;
  };
  const points = new PointNumbers(count);
  const firstAt: number[] = [];
  for (let corner = 0; corner < 3 * count; corner++) {
    const at = corner * layout.stride;
    const point = points.of(vertices[at]!, vertices[at + 1]!, vertices[at + 2]!);
    const triangle = Math.floor(corner / 3);
    const other = firstAt[point];
    if (other === undefined) firstAt[point] = triangle;
    else {
      const [a, b] = [rootOf(triangle), rootOf(other)];
      parent[Math.max(a, b)] = Math.min(a, b);
    }
  }
  const pieces = new Map<number, TriangleSoup>();
  for (let triangle = 0; triangle < count; triangle++) {
    const root = rootOf(triangle);
    let piece = pieces.get(root);
    if (!piece) {
      piece = new TriangleSoup(layout, 16);
      pieces.set(root, piece);
    }
    piece.copy(soup, triangle);
  }
  return [...pieces.values()];
}
