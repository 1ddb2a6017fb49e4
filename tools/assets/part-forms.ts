import { Mesh, Scene } from 'three';
import { bothSides, type Pair, type Points, pointsOf, Sculptor, type Triple } from './sculptor.ts';

/** A box whose edges are cut off, on every axis by its own measure. */
function cutBox(cuts: Triple): Triple[] {
  const signs = [-1, 1];
  const corners = signs.flatMap((x) => signs.flatMap((y) => signs.map((z): Triple => [x, y, z])));
  return corners.flatMap((corner) =>
    [0, 1, 2].map(
      (full) => corner.map((sign, axis) => sign * (axis === full ? 0.5 : 0.5 - cuts[axis]!)) as unknown as Triple,
    ),
  );
}

/** Rings of [radius, height] about the y axis. */
function turned(sides: number, rings: Points<Pair>): Triple[] {
  return pointsOf(rings).flatMap(([radius, y]) =>
    Array.from({ length: radius === 0 ? 1 : sides }, (_, side): Triple => {
      const angle = (side / sides) * Math.PI * 2;
      return [radius * Math.sin(angle), y, radius * Math.cos(angle)];
    }),
  );
}

/** Sections of [half width, half height, z] with eight corners each, broad at the sides. */
function fuselage(sections: Points<Triple>): Triple[] {
  return pointsOf(sections).flatMap(([width, height, z]) =>
    [-1, 1].flatMap((side): Triple[] => [
      [side * width, height * 0.56, z],
      [side * width, -height * 0.56, z],
      [side * width * 0.56, height, z],
      [side * width * 0.56, -height, z],
    ]),
  );
}

const forms: Record<string, readonly Triple[]> = {
  armor: cutBox([0.032, 0.032, 0.032]),
  panel: cutBox([0.012, 0.12, 0.012]),
  // Thick in the middle, thin at both edges, the tips cut back; the chord runs along z.
  wing: bothSides(
    `0.5 0.3 0.12, 0.5 -0.3 0.12, 0.5 0.3 -0.3, 0.5 -0.3 -0.3,
    0.5 0.06 0.34, 0.5 -0.06 0.34, 0.5 0.04 -0.46, 0.5 -0.04 -0.46,
    0.38 0.5 0.22, 0.38 -0.5 0.22, 0.38 0.5 -0.34, 0.38 -0.5 -0.34,
    0.38 0.1 0.5, 0.38 -0.1 0.5, 0.38 0.06 -0.5, 0.38 -0.06 -0.5`,
  ),
  cylinder: turned(16, '0.465 -0.5, 0.5 -0.47, 0.5 0.47, 0.465 0.5'),
  wheel: turned(16, '0.4 -0.5, 0.475 -0.42, 0.5 -0.26, 0.5 0.26, 0.475 0.42, 0.4 0.5'),
  nose: turned(12, '0.5 -0.5, 0.475 -0.26, 0.41 -0.02, 0.3 0.2, 0.16 0.38, 0 0.5'),
  cabin: bothSides(
    `0.5 -0.5 0.4, 0.42 -0.5 0.5, 0.5 -0.5 -0.42, 0.44 -0.5 -0.5,
    0.5 0.2 0.38, 0.42 0.12 0.5, 0.5 0.28 -0.42, 0.44 0.28 -0.5,
    0.4 0.5 0.3, 0.4 0.5 -0.38`,
  ),
  airbody: fuselage('0.2 0.24 -0.5, 0.4 0.42 -0.36, 0.5 0.5 -0.2, 0.5 0.5 0.34, 0.4 0.42 0.44, 0.24 0.27 0.5'),
  canopy: turned(12, '0.48 -0.5, 0.5 -0.36, 0.47 -0.12, 0.38 0.14, 0.24 0.35, 0.1 0.47, 0 0.5'),
};

/** The shaped parts that structures, vehicles and aircraft take in place of boxes, cylinders and cones. */
export function formScene(): Scene {
  const scene = new Scene();
  for (const [name, points] of Object.entries(forms)) {
    const geometry = new Sculptor().solid('paint', points, { bevel: 0 }).geometry(0);
    // Structures bring their own colours.
    geometry.deleteAttribute('color').deleteAttribute('uv');
    const mesh = new Mesh(geometry);
    mesh.name = name;
    scene.add(mesh);
  }
  return scene;
}
