import {
  BufferAttribute,
  BufferGeometry,
  Color,
  type ColorRepresentation,
  Euler,
  Matrix3,
  Matrix4,
  Quaternion,
  Vector3,
} from 'three';
import type { Triple } from '../../math/vectors';

/** A shape in one colour, as a part of a model that is drawn in one go. */
export interface PaintedPart {
  shape: BufferGeometry;
  colour: ColorRepresentation;
  matrix: Matrix4;
}

const moved = new Vector3();
const turned = new Matrix3();
const tint = new Color();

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
  const corners = parts.reduce((sum, { shape }) => sum + cornerCount(shape), 0);
  const positions = new Float32Array(3 * corners);
  const normals = new Float32Array(3 * corners);
  const colours = new Float32Array(3 * corners);
  let at = 0;
  for (const { shape, colour, matrix } of parts) {
    const { index } = shape;
    const position = shape.getAttribute('position');
    const normal = shape.getAttribute('normal');
    turned.getNormalMatrix(matrix);
    const { r, g, b } = tint.set(colour);
    const end = at + 3 * cornerCount(shape);
    for (let corner = 0; at < end; corner++, at += 3) {
      const vertex = index ? index.getX(corner) : corner;
      write(positions, at, moved.fromBufferAttribute(position, vertex).applyMatrix4(matrix));
      write(normals, at, moved.fromBufferAttribute(normal, vertex).applyNormalMatrix(turned));
      colours[at] = r;
      colours[at + 1] = g;
      colours[at + 2] = b;
    }
  }
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(positions, 3))
    .setAttribute('normal', new BufferAttribute(normals, 3))
    .setAttribute('color', new BufferAttribute(colours, 3));
}

/** three's own `toArray` takes any list, which makes it slow here. */
function write(numbers: Float32Array, at: number, { x, y, z }: Vector3): void {
  numbers[at] = x;
  numbers[at + 1] = y;
  numbers[at + 2] = z;
}

/** Each triangle has corners of its own. */
const cornerCount = ({ index, attributes }: BufferGeometry): number => (index ?? attributes.position!).count;
