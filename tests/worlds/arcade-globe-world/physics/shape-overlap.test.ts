import { Body, Box, ConvexPolyhedron, type Shape, Sphere, Vec3 } from 'cannon-es';
import { Euler, Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import {
  boxesOverlap,
  orientedBox,
  shapeOverlapsBox,
} from '../../../../src/worlds/arcade-globe-world/physics/shape-overlap';

const HALF = new Vector3(0.5, 0.5, 0.5);
const cube = (x: number, turn = new Euler()) =>
  orientedBox(new Vector3(x, 0, 0), HALF, new Quaternion().setFromEuler(turn));

test('boxes touch face to face, and part edge to edge where only a cross product separates them', () => {
  expect([1, 1.001].map((x) => boxesOverlap(cube(0), cube(x)))).toEqual([true, false]);
  const [aboutY, aboutZ] = [new Euler(0, Math.PI / 4, 0), new Euler(0, 0, Math.PI / 4)];
  expect([1.41, 1.42].map((x) => boxesOverlap(cube(0, aboutY), cube(x, aboutZ)))).toEqual([true, false]);
});

const wedge = new ConvexPolyhedron({
  vertices: [new Vec3(-1, -1, -1), new Vec3(4, -1, -1), new Vec3(-1, 4, -1), new Vec3(-1, -1, 3)],
  faces: [
    [0, 2, 1],
    [0, 1, 3],
    [0, 3, 2],
    [1, 2, 3],
  ],
});

test.each<[string, Shape, number]>([
  ['box', new Box(new Vec3(1, 1, 2)), 2],
  ['sphere', new Sphere(1), 1],
  ['prism, by the box round it', wedge, 3],
])('a %s blocks up to its end, wherever its body has turned it', (_, shape, reach) => {
  // The body's +z is the world's +x.
  const body = new Body({ position: new Vec3(10, 0, 0) }).addShape(shape, new Vec3(0, 0, 5));
  body.quaternion.setFromEuler(0, Math.PI / 2, 0);
  expect([15.5, 15.501].map((x) => shapeOverlapsBox(cube(x + reach), body, 0))).toEqual([true, false]);
});
