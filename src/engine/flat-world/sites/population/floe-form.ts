import { ExtrudeGeometry, Shape, Vector2 } from 'three';

/** Round a square of side 1, of which it fills most: the floe's body stays a box. */
// biome-ignore format: a side to a line
const OUTLINE = [
  [-0.3, -0.47], [-0.04, -0.38], [0.06, -0.47], [0.31, -0.42],
  [0.47, -0.16], [0.39, 0.02], [0.46, 0.2],
  [0.24, 0.47], [0.02, 0.43], [-0.07, 0.31], [-0.17, 0.44], [-0.38, 0.36],
  [-0.47, 0.04], [-0.41, -0.1], [-0.45, -0.27],
] as const;

/** A plate of ice with broken, bevelled edges, inside the unit box. */
export const FLOE = new ExtrudeGeometry(new Shape(OUTLINE.map(([x, z]) => new Vector2(x, z))), {
  depth: 0.5,
  bevelThickness: 0.25,
  bevelSize: 0.025,
  bevelSegments: 1,
})
  .rotateX(-Math.PI / 2)
  .translate(0, -0.25, 0);
FLOE.clearGroups();
