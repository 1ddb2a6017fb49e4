import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  type Material,
  Mesh,
  type MeshStandardMaterial,
  type Object3D,
  Vector3,
} from 'three';
import { type MaterialSource, type MeshChoice, readModel } from './mesh-triangles';
import { bisectTriangles } from './triangle-cut';
import { TriangleSoup } from './triangle-soup';

export interface NativeFracturePart {
  root: Mesh;
  mesh: Mesh;
  /** In the world. */
  center: Vector3;
  geometry: BufferGeometry;
  /** Its own copies. */
  materials: Material[];
  /** Taken from the model, and made by cutting. */
  sourceTriangles: number;
  cutFaces: number;
}

export interface NativeFracture {
  parts: NativeFracturePart[];
  sourceTriangles: number;
  native: true;
}

export interface NativeFractureOptions extends MeshChoice {
  maxPieces?: number;
  /** Cut a model that is all of one piece. */
  split?: boolean;
}

/** A single piece is cut into no more than this. */
const MOST_CUTS = 6;

/** Breaks a model along its own seams; what has none is cut through. The model itself is left as it is. */
export function fractureMeshNative(
  model: Object3D,
  { maxPieces = 18, split = true, ...choice }: NativeFractureOptions = {},
): NativeFracture {
  const { pieces: whole, materials, count } = readModel(model, choice);
  const most = Math.max(1, Math.floor(maxPieces));
  const [only] = whole;
  let pieces = split && whole.length === 1 && only ? bisectTriangles(only, Math.min(MOST_CUTS, most)) : whole;
  if (pieces.length > most) pieces = joinNeighbours(pieces, most);
  const name = model.name || 'cell-tissue';
  const parts = pieces.map((piece, index) => buildPart(piece, materials, `${name}-native-${index}`));
  return { parts, sourceTriangles: count, native: true };
}

/** Groups of neighbours, by where their middles lie. */
function joinNeighbours(pieces: readonly TriangleSoup[], count: number): TriangleSoup[] {
  const placed = pieces.map((piece) => ({ piece, at: piece.bounds().getCenter(new Vector3()) }));
  placed.sort((a, b) => a.at.x - b.at.x || a.at.y - b.at.y || a.at.z - b.at.z);
  const groups: TriangleSoup[] = [];
  placed.forEach(({ piece }, index) => {
    const group = Math.min(count - 1, Math.floor((index * count) / placed.length));
    groups[group] ??= new TriangleSoup(piece.layout);
    for (let triangle = 0; triangle < piece.count; triangle++) groups[group]?.copy(piece, triangle);
  });
  return groups;
}

function buildPart(piece: TriangleSoup, sources: readonly MaterialSource[], name: string): NativeFracturePart {
  const center = piece.bounds(new Box3()).getCenter(new Vector3());
  const used: number[] = [];
  for (let triangle = 0; triangle < piece.count; triangle++) {
    const material = piece.materials[triangle]!;
    if (!used.includes(material)) used.push(material);
  }
  const geometry = trianglesToGeometry(piece, center, used);
  const materials = used.map((index) => copyMaterial(sources[index]!));
  const mesh = new Mesh(geometry, materials.length === 1 ? materials[0]! : materials);
  mesh.name = name;
  mesh.position.copy(center);
  mesh.receiveShadow = true;
  mesh.userData.cellNativeFragment = true;
  const cutFaces: number = geometry.userData.cutFaces;
  return { root: mesh, mesh, center, geometry, materials, sourceTriangles: piece.count - cutFaces, cutFaces };
}

function trianglesToGeometry(piece: TriangleSoup, centre: Vector3, used: readonly number[]): BufferGeometry {
  const { layout, count, vertices, materials, caps } = piece;
  const geometry = new BufferGeometry();
  for (const { name, size, at } of layout.parts) {
    const values = new Float32Array(3 * count * size);
    for (let corner = 0, to = 0; corner < 3 * count; corner++) {
      const from = corner * layout.stride + at;
      for (let part = 0; part < size; part++) values[to++] = vertices[from + part]!;
    }
    geometry.setAttribute(name, new BufferAttribute(values, size));
  }
  geometry.translate(-centre.x, -centre.y, -centre.z);

  let groupStart = 0;
  let cutFaces = 0;
  for (let triangle = 0; triangle < count; triangle++) {
    cutFaces += caps[triangle]!;
    const isLast = triangle === count - 1;
    if (!isLast && materials[triangle + 1] === materials[triangle]) continue;
    const end = 3 * (triangle + 1);
    if (used.length > 1) geometry.addGroup(groupStart, end - groupStart, used.indexOf(materials[triangle]!));
    groupStart = end;
  }
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  geometry.userData = { cellNativeFragment: true, cutFaces };
  return geometry;
}

function copyMaterial({ source, tint }: MaterialSource): Material {
  // Copying turns the user data into text and back: paints keep whole textures there.
  const { userData } = source;
  source.userData = {};
  const copy = source.clone();
  source.userData = userData;
  copy.userData = { ...userData };
  const { color } = copy as MeshStandardMaterial;
  if (tint && color) color.multiply(tint);
  if (userData.cellSnapshotShader !== false) {
    copy.onBeforeCompile = source.onBeforeCompile;
    copy.customProgramCacheKey = source.customProgramCacheKey;
  }
  return copy;
}
