import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  type Material,
  Mesh,
  type MeshStandardMaterial,
  type Object3D,
  Sphere,
  Vector3,
} from 'three';
import { type MaterialSource, type MeshChoice, readModel } from './mesh-triangles';
import { bisectTriangles } from './triangle-cut';
import type { TriangleSoup } from './triangle-soup';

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

interface NativeFractureOptions extends MeshChoice {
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
) {
  const most = Math.max(1, Math.floor(maxPieces));
  const { pieces: whole, materials, count } = readModel(model, choice);
  const [only] = whole;
  const pieces = split && whole.length === 1 && only ? bisectTriangles(only, Math.min(MOST_CUTS, most)) : whole;
  const groups = pieces.length > most ? groupNeighbours(pieces, most) : pieces.map((piece) => [piece]);
  const looks = sameLooks(materials);
  const name = model.name || 'cell-tissue';
  const parts = groups.map((group, index) => buildPart(group, materials, looks, split, `${name}-native-${index}`));
  return { parts, sourceTriangles: count, native: true as const };
}

/** Groups of neighbours, by where their middles lie. */
function groupNeighbours(pieces: readonly TriangleSoup[], count: number): TriangleSoup[][] {
  const placed = pieces.map((piece) => ({ piece, at: piece.bounds().getCenter(new Vector3()) }));
  placed.sort((a, b) => a.at.x - b.at.x || a.at.y - b.at.y || a.at.z - b.at.z);
  const groups = Array.from({ length: count }, (): TriangleSoup[] => []);
  for (const [index, { piece }] of placed.entries()) groups[Math.floor((index * count) / placed.length)]!.push(piece);
  return groups;
}

/** For each of a model's materials, the first that has the same source and tint. */
function sameLooks(materials: readonly MaterialSource[]): number[] {
  const first = new Map<string, number>();
  return materials.map(({ source, tint }, index) => {
    const look = tint ? `${source.uuid}:${tint.r}:${tint.g}:${tint.b}` : source.uuid;
    if (!first.has(look)) first.set(look, index);
    return first.get(look)!;
  });
}

/** Triangles of one soup that follow each other and wear one material. */
interface Run {
  readonly soup: TriangleSoup;
  readonly material: number;
  readonly first: number;
  count: number;
}

function runsOf(soups: readonly TriangleSoup[]): Run[] {
  const runs: Run[] = [];
  let run: Run | undefined;
  for (const soup of soups) {
    for (let triangle = 0; triangle < soup.count; triangle++) {
      const material = soup.materials[triangle]!;
      if (run?.soup !== soup || run.material !== material) {
        run = { soup, material, first: triangle, count: 0 };
        runs.push(run);
      }
      run.count++;
    }
  }
  return runs;
}

/**
 * A part of a split model gets one group, and so one draw call, for each look. A model that stays whole keeps one for
 * each of its meshes: its collider's boxes are measured by them.
 */
function buildPart(
  soups: readonly TriangleSoup[],
  sources: readonly MaterialSource[],
  looks: readonly number[],
  isSplit: boolean,
  name: string,
): NativeFracturePart {
  const bounds = new Box3();
  for (const soup of soups) bounds.union(soup.bounds());
  const center = bounds.getCenter(new Vector3());
  const groupOf = ({ material }: Run): number => (isSplit ? looks[material]! : material);
  const runs = runsOf(soups).sort((a, b) => groupOf(a) - groupOf(b));
  const used = [...new Set(runs.map(({ material }) => looks[material]!))];
  const geometry = runsToGeometry(runs, center);
  let corners = 0;
  let cutFaces = 0;
  runs.forEach((run, index) => {
    const before = runs[index - 1];
    if (!before || groupOf(before) !== groupOf(run)) geometry.addGroup(corners, 0, used.indexOf(looks[run.material]!));
    geometry.groups.at(-1)!.count += 3 * run.count;
    corners += 3 * run.count;
    for (let triangle = run.first; triangle < run.first + run.count; triangle++) cutFaces += run.soup.caps[triangle]!;
  });
  if (geometry.groups.length === 1) geometry.clearGroups();
  geometry.boundingBox = bounds.translate(center.clone().negate());
  geometry.boundingSphere = bounds.getBoundingSphere(new Sphere());
  geometry.userData = { cellNativeFragment: true, cutFaces };

  const materials = used.map((index) => copyMaterial(sources[index]!));
  const mesh = new Mesh(geometry, materials.length === 1 ? materials[0]! : materials);
  mesh.name = name;
  mesh.position.copy(center);
  mesh.receiveShadow = true;
  mesh.userData.cellNativeFragment = true;
  return { root: mesh, mesh, center, geometry, materials, sourceTriangles: corners / 3 - cutFaces, cutFaces };
}

function runsToGeometry(runs: readonly Run[], centre: Vector3): BufferGeometry {
  const geometry = new BufferGeometry();
  const { parts, stride } = runs[0]!.soup.layout;
  const triangles = runs.reduce((sum, { count }) => sum + count, 0);
  for (const { name, size, at } of parts) {
    const values = new Float32Array(3 * triangles * size);
    const shift = new Float64Array(size);
    if (name === 'position') centre.toArray(shift);
    let to = 0;
    for (const { soup, first, count } of runs) {
      const { vertices } = soup;
      const end = 3 * (first + count) * stride;
      for (let from = 3 * first * stride + at; from < end; from += stride) {
        for (let part = 0; part < size; part++) values[to++] = vertices[from + part]! - shift[part]!;
      }
    }
    geometry.setAttribute(name, new BufferAttribute(values, size));
  }
  return geometry;
}

/** A copy that keeps its source's patched shader, and has the tint in its own colour. */
export function copyMaterial({ source, tint }: MaterialSource): Material {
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
