import { Box3, type BufferGeometry, type Object3D, Vector3 } from 'three';
import type { PlacedGeometry } from '../../../../models/kit/mesh-vertices';
import { meshesUnder } from '../../../../models/kit/meshes-under';
import type { NativeColliderPart } from '../../../cell-creatures';
import { geometryShapeKey } from './shape-key';

/** Along the axes of its frame. */
export interface CompoundBox {
  readonly type: 'box';
  readonly halfExtents: Vector3;
  readonly position: Vector3;
}

/** m: what is flat still has a volume to compare. */
const THINNEST = 0.001;
/** m: a thinner box has no inertia to speak of, and the solver would spin it. */
const THINNEST_HALF = 0.02;

const candidates = new WeakMap<BufferGeometry, { key: string; boxes: readonly Box3[] }>();
const vertex = new Vector3();
const union = new Box3();

export function boxVolume({ min, max }: Box3): number {
  return Math.max(THINNEST, max.x - min.x) * Math.max(THINNEST, max.y - min.y) * Math.max(THINNEST, max.z - min.z);
}

/** The boxes that a geometry offers: one for each of its collider parts, for each group of a fragment, or for all. */
export function fragmentColliderBoxes(geometry: BufferGeometry): readonly Box3[] {
  const key = geometryShapeKey(geometry);
  const known = candidates.get(geometry);
  if (known?.key === key) return known.boxes;
  const boxes = measureBoxes(geometry);
  candidates.set(geometry, { key, boxes });
  return boxes;
}

function measureBoxes(geometry: BufferGeometry): Box3[] {
  const { index, groups, userData } = geometry;
  const places = geometry.getAttribute('position');
  if (!places) return [];
  const boxOf = (count: number, vertexAt: (at: number) => number): Box3 => {
    const box = new Box3();
    for (let at = 0; at < count; at++) box.expandByPoint(vertex.fromBufferAttribute(places, vertexAt(at)));
    return box;
  };
  const parts: readonly NativeColliderPart[] = userData.nativeColliderParts ?? [];
  let boxes: Box3[];
  if (parts.length > 0) boxes = parts.map(({ indices }) => boxOf(indices.length, (at) => indices[at]!));
  else if (userData.cellNativeFragment && groups.length > 1) {
    boxes = groups.map(({ start, count }) => boxOf(count, (at) => index?.getX(start + at) ?? start + at));
  } else boxes = [boxOf(places.count, (at) => at)];
  return boxes.filter((box) => !box.isEmpty());
}

/** At most so many boxes that cover the geometries, with as little air in them as a greedy merge finds. */
export function compoundBoxes(pieces: readonly PlacedGeometry[], { maxShapes = 3 } = {}): CompoundBox[] {
  const boxes = pieces.flatMap(({ geometry, matrix }) =>
    fragmentColliderBoxes(geometry).map((box) => box.clone().applyMatrix4(matrix)),
  );
  while (boxes.length > Math.max(1, maxShapes)) mergeCheapestPair(boxes);
  return boxes.map(toCompoundBox);
}

export function toCompoundBox(box: Box3): CompoundBox {
  const halfExtents = box.getSize(new Vector3()).divideScalar(2).clampScalar(THINNEST_HALF, Infinity);
  return { type: 'box', halfExtents, position: box.getCenter(new Vector3()) };
}

function mergeCheapestPair(boxes: Box3[]): void {
  const volumes = boxes.map(boxVolume);
  let least = Infinity;
  let kept = 0;
  let merged = 1;
  for (let a = 0; a < boxes.length; a++) {
    for (let b = a + 1; b < boxes.length; b++) {
      // What both hold counts once, or the largest boxes would merge first and leave the small ones inside them.
      const filled = volumes[a]! + volumes[b]! - boxVolume(union.copy(boxes[a]!).intersect(boxes[b]!));
      const added = boxVolume(union.copy(boxes[a]!).union(boxes[b]!)) - filled;
      if (added >= least) continue;
      least = added;
      kept = a;
      merged = b;
    }
  }
  boxes[kept]!.union(boxes[merged]!);
  boxes.splice(merged, 1);
}

/** Of every visible mesh of an object, in the object's frame. */
export function objectCompoundBoxes(object: Object3D, options?: { maxShapes?: number }): CompoundBox[] {
  object.updateWorldMatrix(true, true);
  const toObject = object.matrixWorld.clone().invert();
  const pieces = meshesUnder(object)
    .filter(({ visible }) => visible)
    .map(({ geometry, matrixWorld }) => ({ geometry, matrix: toObject.clone().multiply(matrixWorld) }));
  return compoundBoxes(pieces, options);
}
