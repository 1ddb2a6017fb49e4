import { type BufferGeometry, CylinderGeometry, ExtrudeGeometry, LatheGeometry, Shape, Vector2 } from 'three';

type Outline = readonly (readonly [number, number])[];

const points = (outline: Outline) => outline.map(([a, b]) => new Vector2(a, b));

/** A unit solid whose outline (z, y) is drawn as seen from the side. */
function sideProfile(outline: Outline): BufferGeometry {
  return new ExtrudeGeometry(new Shape(points(outline)), { depth: 1, bevelEnabled: false })
    .translate(0, 0, -0.5)
    .rotateY(-Math.PI / 2);
}

/** Shapes of the mine's parts, each inside the unit box that collides for it. */
export const PartForms = {
  crystal: new LatheGeometry(
    points([
      [0, -0.5],
      [0.35, -0.48],
      [0.5, 0.18],
      [0, 0.5],
    ]),
    6,
  ),
  rod: new CylinderGeometry(0.5, 0.5, 1, 10),
  track: sideProfile([
    [-0.44, -0.5],
    [0.44, -0.5],
    [0.5, -0.15],
    [0.5, 0.2],
    [0.45, 0.5],
    [-0.45, 0.5],
    [-0.5, 0.2],
    [-0.5, -0.15],
  ]),
  cab: sideProfile([
    [-0.5, -0.5],
    [0.5, -0.5],
    [0.5, -0.05],
    [0.36, 0.5],
    [-0.5, 0.5],
  ]),
  bucket: sideProfile([
    [-0.5, 0.1],
    [-0.38, -0.28],
    [-0.1, -0.5],
    [0.5, -0.5],
    [0.2, 0.1],
    [0.1, 0.5],
    [-0.32, 0.5],
  ]),
  tooth: sideProfile([
    [-0.5, 0.5],
    [-0.4, 0],
    [0.5, -0.5],
    [0.3, 0.5],
  ]),
} as const;
