import {
  CircleGeometry,
  CylinderGeometry,
  DoubleSide,
  Group,
  LatheGeometry,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  TorusGeometry,
  Vector2,
} from 'three';
import { STRUCTURE_GEOMETRIES } from '../../../engine/library';
import { ValueNoise } from '../../../math/noise';
import type { ExitShaft } from '../layout/underworld-layout';
import { addCaveMesh, mergeStaticMeshes } from '../view/cave-material';

const WALL = { radius: 28.8, height: 68, sides: 36 } as const;
const RING = new TorusGeometry(29, 0.75, 6, WALL.sides).rotateX(Math.PI / 2);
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
  addCaveMesh(shaft, collar(), 0x35464e, [1, 1, 1], [0, 0, 0]);
  mergeStaticMeshes(shaft);

  const wall = new Mesh(
    new CylinderGeometry(WALL.radius, WALL.radius, WALL.height, WALL.sides, 1, true),
    new MeshStandardMaterial({ color: 0x415764, roughness: 0.95, flatShading: true, side: DoubleSide }),
  );
  wall.position.y = 22;
  const daylight = new Mesh(
    new CircleGeometry(radius, 40).rotateX(Math.PI / 2),
    new MeshBasicMaterial({ color: 0xbde2ef, fog: false }),
  );
  daylight.position.y = exitY + 22 - roof;
  return shaft.add(wall, daylight);
}

/** Rough rock from the round shaft out to the roof, whose opening is square. */
function collar(): LatheGeometry {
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
  return geometry;
}
