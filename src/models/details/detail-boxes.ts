import {
  BufferAttribute,
  BufferGeometry,
  Color,
  type ColorRepresentation,
  Euler,
  type Material,
  Matrix4,
  Mesh,
  MeshLambertMaterial,
  type Object3D,
  Quaternion,
  Vector3,
} from 'three';
import { getOrMake } from '../../math/maps';
import type { Triple } from '../../math/vectors';
import { noteDetailNode } from './detail-nodes';

/** One coloured box of an owner mesh, in the owner's unit coordinates: its matrix brings back metres and place. */
export interface DetailBox {
  matrix: Matrix4;
  color: Color;
}

/** A detail box as plain data: column-major matrix, colour channels as the renderer takes them. */
export interface CapturedDetail {
  readonly matrix: readonly number[];
  readonly color: Readonly<Triple>;
}

/** Smaller than this along any axis, an owner has no size to place a box by. */
const FLAT = 1e-8;

const boxesOf = new WeakMap<Mesh, DetailBox[]>();
const bakedOf = new WeakMap<Mesh, Mesh>();
const boxesIn = new WeakMap<BufferGeometry, readonly DetailBox[]>();
const sharedColours = new Map<number, Color>();
/** What a capture was made from. Boxes never change, so a mesh that is restored on the same page shares them. */
const capturedBoxes = new WeakMap<readonly CapturedDetail[], readonly DetailBox[]>();
const capturedColours = new WeakMap<Color, Readonly<Triple>>();
const restoredMeshes = new WeakSet<Mesh>();

/** Corners of the triangles of a box: bit 0 is its +x side, bit 1 +y, bit 2 +z. */
const boxTriangles = [
  [1, 3, 7, 5],
  [0, 4, 6, 2],
  [2, 6, 7, 3],
  [0, 1, 5, 4],
  [4, 5, 7, 6],
  [0, 2, 3, 1],
].flatMap(([a = 0, b = 0, c = 0, d = 0]) => [a, b, c, a, c, d]);
const paintedMaterial = new MeshLambertMaterial({ vertexColors: true, flatShading: true });

const up = new Vector3(0, 1, 0);
const along = new Vector3();
const offset = new Vector3();
const extent = new Vector3();
const turn = new Quaternion();
const angles = new Euler();

/**
 * Records a box that belongs to the mesh: size and position in metres in the mesh's own axes, from its centre. Detail
 * boxes are never hit and never fall by themselves; when their mesh breaks away they go with it.
 */
export function addDetailBox(
  mesh: Mesh,
  colour: ColorRepresentation,
  size: Readonly<Triple>,
  position: Readonly<Triple>,
  rotation?: Readonly<Triple>,
): void {
  const { x, y, z } = mesh.scale;
  if (restoredMeshes.has(mesh) || !(size[0] > 0 && size[1] > 0 && size[2] > 0)) return;
  if (Math.abs(x) < FLAT || Math.abs(y) < FLAT || Math.abs(z) < FLAT) return;
  if (rotation) turn.setFromEuler(angles.set(...rotation, 'XYZ'));
  else turn.identity();
  const matrix = new Matrix4().compose(offset.fromArray(position), turn, extent.fromArray(size));
  const { elements } = matrix;
  // Adding zero drops the sign of a −0, which plain data would lose.
  for (let column = 0; column < 16; column += 4) {
    elements[column] = elements[column]! / x + 0;
    elements[column + 1] = elements[column + 1]! / y + 0;
    elements[column + 2] = elements[column + 2]! / z + 0;
  }
  const boxes = boxesOf.get(mesh);
  const box = { matrix, color: colourOf(colour) };
  if (boxes) boxes.push(box);
  else boxesOf.set(mesh, [box]);
}

/** A map has tens of thousands of boxes in a few dozen colours. */
function colourOf(colour: ColorRepresentation): Color {
  if (typeof colour !== 'number') return new Color(colour);
  return getOrMake(sharedColours, colour, () => new Color(colour));
}

/** A detail box that runs from one point to another; its thickness is in metres. */
export function addDetailStrut(
  mesh: Mesh,
  colour: ColorRepresentation,
  from: Readonly<Triple>,
  to: Readonly<Triple>,
  thickness = 0.08,
): void {
  along.set(to[0] - from[0], to[1] - from[1], to[2] - from[2]);
  const length = along.length();
  if (length === 0) return;
  angles.setFromQuaternion(turn.setFromUnitVectors(up, along.divideScalar(length)), 'XYZ');
  addDetailBox(
    mesh,
    colour,
    [thickness, length, thickness],
    [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2, (from[2] + to[2]) / 2],
    [angles.x, angles.y, angles.z],
  );
}

export function detailBoxes(mesh: Mesh): readonly DetailBox[] {
  return boxesOf.get(mesh) ?? [];
}

export function detailCount(mesh: Mesh): number {
  return detailBoxes(mesh).length;
}

/** Merges the mesh's boxes into one child that moves with it; later calls return the same child. */
export function bakeDetails(mesh: Mesh, material: Material = paintedMaterial): Mesh | undefined {
  const existing = bakedOf.get(mesh);
  const boxes = boxesOf.get(mesh);
  if (existing || !boxes) return existing;

  const baked = new Mesh(mergedBoxes(boxes), material);
  boxesIn.set(baked.geometry, boxes);
  baked.name = 'attached-details';
  baked.userData.visualOnly = true;
  baked.receiveShadow = true;
  mesh.add(baked);
  baked.matrixWorld.copy(mesh.matrixWorld);
  bakedOf.set(mesh, baked);
  noteDetailNode(baked);
  return baked;
}

/** The boxes that a child made by `bakeDetails`, or a plain copy of it, shows in their own colours; else undefined. */
export function boxesBakedInto(mesh: Mesh): readonly DetailBox[] | undefined {
  return mesh.material === paintedMaterial && !('isInstancedMesh' in mesh) ? boxesIn.get(mesh.geometry) : undefined;
}

/**
 * Houses bake dozens of parts in the middle of a collapse: one pass over plain numbers, without copies. Flat faces need
 * no normals, so eight corners are enough for a box.
 */
function mergedBoxes(boxes: readonly DetailBox[]): BufferGeometry {
  const positions = new Float32Array(boxes.length * 24);
  const colours = new Float32Array(positions.length);
  const triangles = new Uint16Array(boxes.length * boxTriangles.length);
  let at = 0;
  let index = 0;
  for (const { matrix, color } of boxes) {
    const [ax = 0, ay = 0, az = 0, , bx = 0, by = 0, bz = 0, , cx = 0, cy = 0, cz = 0, , x0 = 0, y0 = 0, z0 = 0] =
      matrix.elements;
    const { r, g, b } = color;
    const first = at / 3;
    for (const corner of boxTriangles) triangles[index++] = first + corner;
    for (let corner = 0; corner < 8; corner++) {
      const x = corner & 1 ? 0.5 : -0.5;
      const y = corner & 2 ? 0.5 : -0.5;
      const z = corner & 4 ? 0.5 : -0.5;
      positions[at] = x0 + ax * x + bx * y + cx * z;
      colours[at++] = r;
      positions[at] = y0 + ay * x + by * y + cy * z;
      colours[at++] = g;
      positions[at] = z0 + az * x + bz * y + cz * z;
      colours[at++] = b;
    }
  }
  const geometry = new BufferGeometry();
  geometry.setIndex(new BufferAttribute(triangles, 1));
  geometry.setAttribute('position', new BufferAttribute(positions, 3));
  geometry.setAttribute('color', new BufferAttribute(colours, 3));
  geometry.userData.detailOwned = true;
  return geometry;
}

/** Frees what `bakeDetails` made under the root; shared geometries stay. */
export function disposeDetails(root: Object3D): void {
  root.traverse((node) => {
    const geometry = (node as Mesh).geometry as BufferGeometry | undefined;
    if (geometry?.userData.detailOwned) geometry.dispose();
  });
}

export function captureDetails(mesh: Mesh): readonly CapturedDetail[] {
  const boxes = detailBoxes(mesh);
  const details = Object.freeze(
    boxes.map(({ matrix, color }) =>
      Object.freeze({ matrix: Object.freeze(matrix.elements.slice()), color: captureColour(color) }),
    ),
  );
  if (boxes.length > 0) capturedBoxes.set(details, boxes);
  return details;
}

function captureColour(colour: Color): Readonly<Triple> {
  const captured = capturedColours.get(colour) ?? Object.freeze<Triple>([colour.r, colour.g, colour.b]);
  capturedColours.set(colour, captured);
  return captured;
}

/** Gives a fresh mesh the boxes of a captured one; it takes no others from then on. */
export function restoreDetails(mesh: Mesh, details: readonly CapturedDetail[]): Mesh {
  if (boxesOf.has(mesh) || bakedOf.has(mesh)) {
    throw new Error('Captured details can only be restored on a new mesh');
  }
  if (details.length) {
    boxesOf.set(
      mesh,
      capturedBoxes.get(details)?.slice(0, details.length) ??
        details.map(({ matrix, color }) => ({
          matrix: new Matrix4().fromArray(matrix as number[]),
          color: new Color().setRGB(...color),
        })),
    );
  }
  restoredMeshes.add(mesh);
  return mesh;
}
