import {
  CircleGeometry,
  Color,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  LatheGeometry,
  Mesh,
  MeshBasicMaterial,
  TorusGeometry,
  Vector2,
} from 'three';
import { STRUCTURE_GEOMETRIES } from '../../../engine/library';
import { ValueNoise } from '../../../math/noise';
import { lerp } from '../../../math/scalars';
import type { ExitShaft } from '../layout/underworld-layout';
import { type GlowSources, rockMaterial } from '../rock/rock-material';
import { paintAsRock } from '../rock/sheet-geometry';
import { ROOF_COLOUR } from '../rock/shell-plan';
import { addCaveMesh, mergeStaticMeshes } from '../view/cave-material';

const WALL = { radius: 28.8, foot: -12, height: 68, sides: 36, colour: 0x415764 } as const;
const RING = new TorusGeometry(29, 0.75, 6, WALL.sides).rotateX(Math.PI / 2);
const DAYLIGHT = 0xbde2ef;
const STEEL = 0x617b86;
const GUIDES = 12;
const BOX = STRUCTURE_GEOMETRIES.box;

/** The way out: a lined shaft through the roof, with daylight at its top. */
export function buildShaft({ x, z, radius, exitY }: ExitShaft, roof: number): Group {
  const shaft = new Group();
  shaft.position.set(x, roof, z);
  for (const y of [-5, 12, 29, 46]) addCaveMesh(shaft, RING, STEEL, [1, 1, 1], [0, y, 0]);
  for (let guide = 0; guide < GUIDES; guide++) {
    const angle = (2 * Math.PI * guide) / GUIDES;
    const at = (y: number) => [WALL.radius * Math.sin(angle), y, WALL.radius * Math.cos(angle)] as const;
    addCaveMesh(shaft, BOX, STEEL, [0.9, WALL.height, 1.2], at(22), { rotation: [0, angle, 0] });
    addCaveMesh(shaft, BOX, 0x79cde5, [1.3, 0.9, 1.7], at(-12), { rotation: [0, angle, 0], glows: true });
  }
  mergeStaticMeshes(shaft);

  const top = exitY + 22 - roof;
  const daylight = new Mesh(
    new CircleGeometry(radius, 40).rotateX(Math.PI / 2),
    new MeshBasicMaterial({ color: DAYLIGHT, fog: false }),
  );
  daylight.position.y = top;
  return shaft.add(lining(top), daylight);
}

/** No lamp reaches up here, so the wall is painted with the daylight that runs down it. It closes round the disc. */
function lining(top: number): Mesh {
  const outline = Array.from({ length: 9 }, (_, ring) => new Vector2(WALL.radius, lerp(WALL.foot, top, ring / 8)));
  const geometry = new LatheGeometry([...outline, new Vector2(WALL.radius - 2, top + 0.2)], WALL.sides);
  const corners = geometry.getAttribute('position');
  const colours = Array.from({ length: corners.count }, (_, corner) => {
    const height = (corners.getY(corner) - WALL.foot) / (top - WALL.foot);
    return new Color(WALL.colour).lerp(new Color(DAYLIGHT), 0.8 * height ** 2.5).toArray();
  });
  geometry.setAttribute('color', new Float32BufferAttribute(colours.flat(), 3));
  return new Mesh(geometry, new MeshBasicMaterial({ vertexColors: true, side: DoubleSide }));
}

/** Rough rock from the round shaft out to the roof, whose opening is square. */
export function buildCollar(layout: GlowSources, roof: number): Mesh {
  const outline = [
    [29, -9],
    [33, -10],
    [38, -6],
    [44, -4],
    [50, 0],
    [58, 7],
  ] as const;
  const geometry = new LatheGeometry(
    outline.map(([out, y]) => new Vector2(out, y)),
    WALL.sides,
  );
  const corners = geometry.getAttribute('position');
  const crags = new ValueNoise(5);
  for (let corner = 0; corner < corners.count; corner++) {
    corners.setY(
      corner,
      corners.getY(corner) + 6 * (crags.at(0.3 * corners.getX(corner), 0.3 * corners.getZ(corner)) - 0.5),
    );
  }
  geometry.translate(layout.shaft.x, roof, layout.shaft.z).deleteAttribute('normal');
  return new Mesh(paintAsRock(geometry, ROOF_COLOUR), rockMaterial(layout));
}
