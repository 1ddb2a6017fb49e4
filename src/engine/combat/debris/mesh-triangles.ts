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
import { connectedPieces } from './connected-pieces';
import { partOf, SoupStock, TriangleSoup, type VertexLayout, type VertexPart } from './triangle-soup';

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

/** They mean nothing without the skeleton. */
const SKIN_ATTRIBUTES = new Set(['skinIndex', 'skinWeight']);
/** Flatter instances are hidden ones. */
const FLAT = 1e-12;

const place = new Vector3();
const toWorld = new Matrix3();
/** Held weakly: wrecks that follow each other share it, and in a quiet minute its megabytes go back. */
let lastStock: WeakRef<SoupStock> | undefined;

/**
 * Reads every visible mesh of a model into world space: pieces that each hold what hangs together, and the count of all
 * their triangles. They are good until the next call.
 */
export function readModel(model: Object3D, choice: MeshChoice = {}) {
  refreshWorldMatrices(model);
  const drawn: Drawn[] = [];
  model.traverse((node) => {
    if ((node as Mesh).isMesh && node.visible) collect(node as Mesh, choice, drawn);
  });
  const layout = layoutOf(drawn.map(({ geometry }) => geometry));
  const materials: MaterialSource[] = [];
  const pieces: TriangleSoup[] = [];
  const count = drawn.reduce((sum, { geometry }) => sum + connectedPieces(geometry).pieceOf.length, 0);
  const stock = lastStock?.deref() ?? new SoupStock();
  lastStock = new WeakRef(stock);
  stock.reset(layout, count);
  for (const part of drawn) {
    pieces.push(...readPieces(part, layout, materials.length, stock));
    for (const source of part.materials) materials.push({ source, tint: part.tint });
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

function readPieces(drawn: Drawn, layout: VertexLayout, firstMaterial: number, stock: SoupStock): TriangleSoup[] {
  const { geometry, matrix, materials } = drawn;
  const vertices = readVertices(drawn, layout, stock);
  const { index, groups } = geometry;
  const { pieceOf, sizes } = connectedPieces(geometry);
  const soups = sizes.map((size) => new TriangleSoup(layout, size, stock));
  const corner = (at: number): number => (index ? index.getX(at) : at);
  // A mirrored mesh would show its inner sides.
  const [second, third] = matrix.determinant() < 0 ? [2, 1] : [1, 2];
  const hasNormals = geometry.getAttribute('normal') !== undefined;
  for (let triangle = 0; triangle < pieceOf.length; triangle++) {
    const at = 3 * triangle;
    const soup = soups[pieceOf[triangle]!]!;
    const material =
      firstMaterial + (materials.length > 1 ? Math.min(materialAt(groups, at), materials.length - 1) : 0);
    soup.addIndexed(vertices, corner(at), corner(at + second), corner(at + third), material);
    if (!hasNormals) flattenNormals(soup, soup.count - 1);
  }
  return soups;
}

function materialAt(groups: BufferGeometry['groups'], corner: number): number {
  return groups.find(({ start, count }) => corner >= start && corner < start + count)?.materialIndex ?? 0;
}

/** Every vertex once, in world space; good until the next call. */
function readVertices(
  { mesh, geometry, matrix }: Drawn,
  { parts, stride }: VertexLayout,
  stock: SoupStock,
): Float64Array {
  const { count } = geometry.getAttribute('position');
  const vertices = stock.scratch(count * stride);
  toWorld.getNormalMatrix(matrix);
  for (const { name, size, at } of parts) {
    const attribute = geometry.getAttribute(name) as BufferAttribute | InterleavedBufferAttribute | undefined;
    if (!attribute) {
      if (name === 'color') for (let row = at; row < vertices.length; row += stride) vertices.fill(1, row, row + size);
      continue;
    }
    if (name !== 'position' && name !== 'normal') {
      for (let vertex = 0, to = at; vertex < count; vertex++, to += stride) {
        for (let part = 0; part < size; part++) vertices[to + part] = attribute.getComponent(vertex, part);
      }
      continue;
    }
    for (let vertex = 0, to = at; vertex < count; vertex++, to += stride) {
      if (name === 'position') mesh.getVertexPosition(vertex, place).applyMatrix4(matrix);
      else place.fromBufferAttribute(attribute, vertex).applyMatrix3(toWorld).normalize();
      vertices[to] = place.x;
      vertices[to + 1] = place.y;
      vertices[to + 2] = place.z;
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
