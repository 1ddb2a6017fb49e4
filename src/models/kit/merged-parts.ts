import {
  type BufferGeometry,
  Color,
  type ColorRepresentation,
  Euler,
  Float32BufferAttribute,
  Matrix4,
  Quaternion,
  Vector3,
} from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import type { Triple } from '../../math/vectors';

/** A shape in one colour, as a part of a model that is drawn in one go. */
export interface PaintedPart {
  shape: BufferGeometry;
  colour: ColorRepresentation;
  matrix: Matrix4;
}

/** A shape scaled, turned about its own x, y and z (rad) and placed, in that order. */
export function paintedPart(
  shape: BufferGeometry,
  colour: ColorRepresentation,
  scale: Readonly<Triple>,
  position: Readonly<Triple>,
  rotation: Readonly<Triple> = [0, 0, 0],
): PaintedPart {
  const turn = new Quaternion().setFromEuler(new Euler(...rotation));
  return { shape, colour, matrix: new Matrix4().compose(new Vector3(...position), turn, new Vector3(...scale)) };
}

/** For flat-shaded materials that take their colour from the corners; the shapes stay as they are. */
export function mergePartGeometries(parts: readonly PaintedPart[]): BufferGeometry {
  const pieces = parts.map(({ shape, colour, matrix }) => {
    const piece = shape.index ? shape.toNonIndexed() : shape.clone();
    for (const name of Object.keys(piece.attributes)) {
      if (name !== 'position' && name !== 'normal') piece.deleteAttribute(name);
    }
    piece.applyMatrix4(matrix);
    const { r, g, b } = new Color(colour);
    const corners = piece.getAttribute('position').count;
    const colours = Array.from({ length: corners }, () => [r, g, b]).flat();
    return piece.setAttribute('color', new Float32BufferAttribute(colours, 3));
  });
  const merged = mergeGeometries(pieces);
  for (const piece of pieces) piece.dispose();
  return merged;
}
