import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  Matrix4,
  Quaternion,
  Vector3,
} from 'three';
import { convexToGeometry } from '../../../engine/library';
import { UP } from '../../../math/axes';
import type { Triple } from '../../../math/vectors';
import { SIDES } from '../../../models/details/detail-colours';
import { mergePartGeometries, type PaintedPart, paintedPart } from '../../../models/kit/merged-parts';

const OCHRE = 0xd59344;
const WORN = 0xb47a3c;
const ROOF = 0xe4ba6c;
const LEG = 0xc78c46;
const FIN = 0xdeb36a;
const GLASS = 0x3c7d88;
const ENGINE = 0x393d3d;
const SKID = 0x303c42;
const STEEL = 0x8d9899;
const CREAM = 0xf1e9d2;
const RED = 0xb9432c;

const box = new BoxGeometry();
const tube = new CylinderGeometry(0.5, 0.5, 1, 10);
const ball = new IcosahedronGeometry(0.5, 1);
const ALONG: Triple = [Math.PI / 2, 0, 0];
const ACROSS: Triple = [0, 0, Math.PI / 2];

/** A cross-section of a body: its place along z, the height of its middle, its width and its height, m. */
type Frame = readonly [z: number, y: number, width: number, height: number];

/** Corners of a frame as shares of its size: a box with cut edges. */
const OUTLINE = [
  [0.5, -0.26],
  [0.5, 0.26],
  [0.3, 0.5],
  [-0.3, 0.5],
  [-0.5, 0.26],
  [-0.5, -0.26],
  [-0.3, -0.5],
  [0.3, -0.5],
] as const;

/** A skin over frames that are given from tail to nose. */
function loft(colour: number, frames: readonly Frame[]): PaintedPart {
  const count = OUTLINE.length;
  const vertices = frames.flatMap(([z, y, width, height]) =>
    OUTLINE.map(([u, v]): Triple => [u * width, y + v * height, z]),
  );
  const ring = OUTLINE.map((_, corner) => corner);
  const faces = [[...ring].reverse(), ring.map((corner) => corner + vertices.length - count)];
  for (let first = 0; first + count < vertices.length; first += count) {
    for (const corner of ring) {
      const [a, b] = [first + corner, first + ((corner + 1) % count)];
      faces.push([a, b, b + count, a + count]);
    }
  }
  return { shape: convexToGeometry({ vertices, faces }), colour, matrix: new Matrix4() };
}

function strut(colour: number, from: Triple, to: Triple, thickness: number): PaintedPart {
  const [a, b] = [new Vector3(...from), new Vector3(...to)];
  const turn = new Quaternion().setFromUnitVectors(UP, b.clone().sub(a).normalize());
  const size = new Vector3(thickness, a.distanceTo(b), thickness);
  return { shape: tube, colour, matrix: new Matrix4().compose(a.lerp(b, 0.5), turn, size) };
}

function spine(): PaintedPart[] {
  return [
    loft(OCHRE, [
      [-7, 3.1, 1.9, 1.5],
      [-5, 3, 3.2, 2],
      [4.2, 3, 3.2, 2],
      [7, 3.2, 2.7, 1.3],
    ]),
    loft(OCHRE, [
      [-21, 3.4, 0.7, 0.7],
      [-7, 3.1, 1.9, 1.5],
    ]),
    loft(CREAM, [
      [-15.4, 3.28, 1.24, 1.08],
      [-14.4, 3.26, 1.33, 1.14],
    ]),
    loft(RED, [
      [-16.3, 3.3, 1.17, 1.03],
      [-15.6, 3.285, 1.23, 1.07],
    ]),
    loft(WORN, [
      [-3.6, 3, 3.26, 2.06],
      [-1.9, 3, 3.26, 2.06],
    ]),
    loft(ROOF, [
      [-5, 3.9, 1.4, 1],
      [-3.4, 4, 2.4, 2.2],
      [0.6, 4, 2.4, 2.2],
      [1.6, 3.9, 1.8, 1.2],
    ]),
    paintedPart(box, ENGINE, [0.3, 0.25, 14], [0, 3.9, -12.5], [0.012, 0, 0]),
    paintedPart(tube, ENGINE, [1.3, 0.6, 1.3], [0, 5.2, 0]),
    paintedPart(tube, STEEL, [0.5, 1, 0.5], [0, 5.6, 0]),
    // The fin leans back, with the tailplane on the side away from the rotor.
    paintedPart(box, FIN, [0.5, 5, 2.2], [0, 5, -20.2], [-0.3, 0, 0]),
    paintedPart(box, RED, [0.56, 0.7, 2.26], [0, 7.1, -20.85], [-0.3, 0, 0]),
    paintedPart(box, FIN, [3.4, 0.18, 1.4], [-1.8, 6.2, -20.5]),
    strut(STEEL, [-0.2, 4.4, -20.1], [-2.6, 6.15, -20.5], 0.12),
    strut(ENGINE, [0, 3.1, -18.5], [0, 1.6, -20.4], 0.16),
  ];
}

/** The cabin hangs under the spine's front, glazed to the fore and towards the load. */
function cabin(): PaintedPart[] {
  const parts = [
    loft(OCHRE, [
      [3.6, 1.9, 2.4, 1.9],
      [4.3, 1.6, 3, 2.6],
      [6.8, 1.6, 3, 2.6],
      [8.1, 1, 2.1, 1.3],
      [8.5, 0.9, 1.2, 0.6],
    ]),
    loft(GLASS, [
      [5, 2.05, 3.08, 1.5],
      [6.8, 2.05, 3.08, 1.7],
      [7.5, 1.95, 2.6, 1.5],
      [8.15, 1.55, 1.7, 0.6],
    ]),
    paintedPart(box, GLASS, [1.6, 0.9, 0.2], [0, 1.55, 3.56]),
    strut(ROOF, [0, 2.75, 7.5], [0, 1.8, 8.2], 0.14),
  ];
  for (const side of SIDES) {
    for (const z of [5, 5.95, 6.85]) parts.push(paintedPart(box, ROOF, [0.12, 1.2, 0.14], [1.53 * side, 2.05, z]));
    parts.push(strut(ROOF, [0.8 * side, 2.72, 7.5], [0.85 * side, 1.6, 8.17], 0.12));
    parts.push(paintedPart(box, CREAM, [0.06, 0.26, 2.4], [1.51 * side, 1.12, 5.55]));
  }
  return parts;
}

function engine(side: number): PaintedPart[] {
  const x = 1.55 * side;
  return [
    paintedPart(tube, ENGINE, [1.1, 4.4, 1.1], [x, 4.5, -1], ALONG),
    paintedPart(tube, STEEL, [1.3, 0.7, 1.3], [x, 4.5, 1.3], ALONG),
    paintedPart(ball, SKID, [0.95, 0.95, 0.8], [x, 4.5, 1.6]),
    paintedPart(tube, ROOF, [1.2, 1.2, 1.2], [x, 4.5, -0.6], ALONG),
    strut(0x5b4034, [x, 4.5, -3], [2.3 * side, 4.8, -4.7], 0.85),
    strut(0x15191a, [2.26 * side, 4.785, -4.62], [2.32 * side, 4.81, -4.75], 0.66),
    // Fuel tanks along the spine.
    paintedPart(ball, WORN, [1.3, 1.3, 4], [2 * side, 2.9, -2.6]),
  ];
}

/** It straddles the tank. */
function leg(side: number): PaintedPart[] {
  const at = (share: number, z: number): Triple => [(1.2 + 3.8 * share) * side, 2 - 11 * share, z - share];
  const parts = [
    paintedPart(box, SKID, [1, 1.1, 9], [5 * side, -9, -3]),
    paintedPart(box, SKID, [1, 0.7, 2], [5 * side, -8.7, 2.1], [-0.5, 0, 0]),
    strut(LEG, at(0.45, 0), at(0.45, -5), 0.3),
    strut(WORN, at(0.05, 0), at(0.45, -5), 0.2),
    strut(WORN, at(0.45, -5), at(0.92, 0), 0.2),
  ];
  for (const z of [0, -5]) {
    parts.push(strut(LEG, at(0, z), at(0.7, z), 0.62), strut(STEEL, at(0.7, z), at(1, z), 0.4));
    parts.push(strut(SKID, at(0.66, z), at(0.73, z), 0.8), strut(SKID, at(0.95, z), at(1, z), 0.75));
    parts.push(strut(WORN, [0, 2.1, z], at(0.22, z), 0.26));
  }
  for (let field = 0; field < 9; field += 2)
    parts.push(paintedPart(box, ROOF, [1.06, 0.5, 0.9], [5 * side, -8.9, field - 7]));
  return parts;
}

/** A drum under the spine, in a frame at whose corners the slings hang. */
function winch(): PaintedPart[] {
  const parts = [paintedPart(tube, STEEL, [1.3, 1.8, 1.3], [0, 1.6, 0], ACROSS)];
  for (const side of SIDES) {
    parts.push(paintedPart(tube, RED, [1.7, 0.16, 1.7], [0.95 * side, 1.6, 0], ACROSS));
    parts.push(
      paintedPart(box, ENGINE, [0.3, 0.3, 4.4], [1.6 * side, 1.1, 0]),
      paintedPart(box, ENGINE, [3.4, 0.3, 0.3], [0, 1.1, 2 * side]),
    );
    for (const end of SIDES) parts.push(strut(ENGINE, [1.6 * side, 1, 2 * end], [0.9 * side, 2.2, 2 * end], 0.24));
  }
  return parts;
}

/** All of the flying crane that does not turn, in one painted geometry; +z is the nose. */
export function helicopterHull(): BufferGeometry {
  return mergePartGeometries([
    ...spine(),
    ...cabin(),
    ...winch(),
    ...SIDES.flatMap((side) => [...engine(side), ...leg(side)]),
  ]);
}

/** Two crossed blades about y, with a hub and bright tips. */
export function rotorBlades(span: number, chord: number, thickness: number): BufferGeometry {
  const parts = [paintedPart(tube, STEEL, [2.2 * chord, 2.5 * thickness, 2.2 * chord], [0, 0, 0])];
  for (const turn of [0, Math.PI / 2]) {
    parts.push(paintedPart(box, 0x212d34, [span, thickness, chord], [0, 0, 0], [0, turn, 0]));
    for (const end of SIDES) {
      const place: Triple = [0.47 * span * end * Math.cos(turn), 0, 0.47 * span * end * Math.sin(turn)];
      parts.push(paintedPart(box, ROOF, [0.06 * span + 0.02, thickness + 0.02, chord + 0.02], place, [0, turn, 0]));
    }
  }
  return mergePartGeometries(parts);
}

/** Landing lights and beacons, which shine by themselves. */
export function helicopterLamps(): BufferGeometry {
  return mergePartGeometries([
    paintedPart(ball, 0xff3b2a, [0.45, 0.45, 0.45], [0, 7.6, -21]),
    ...SIDES.flatMap((side) => [
      paintedPart(ball, 0xfff1c8, [0.5, 0.5, 0.3], [0.55 * side, 0.72, 8.3]),
      paintedPart(ball, 0xfff1c8, [0.5, 0.3, 0.5], [0.7 * side, 1.95, -3.8]),
      paintedPart(ball, side > 0 ? 0xff3b2a : 0x4be08a, [0.35, 0.35, 0.35], [1.62 * side, 3, 3.4]),
    ]),
  ]);
}
