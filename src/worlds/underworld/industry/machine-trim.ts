import { type DestructibleStructure, PartTrim } from '../../../engine/library';
import type { Triple } from '../../../math/vectors';
import { SIDES } from '../../../models/details/detail-colours';
import { MineColours } from './mine-site';

const { soot, iron, steel, rust, cream, glass } = MineColours;
const OCHRE = 0xa67a38;

type Parts<Name extends string> = Record<Name, number>;

export function trimCarrier(
  structure: DestructibleStructure,
  parts: Parts<'chassis' | 'cab' | 'roof'> & { tracks: readonly number[] },
): void {
  parts.tracks.forEach((id, index) => {
    const x = 3.5 * SIDES[index]!;
    const track = new PartTrim(structure, id).box(OCHRE, [2.24, 0.45, 9.4], [x, 1, 0]);
    for (const z of [-5, -3.45, -1.15, 1.15, 3.45, 5]) {
      const size = Math.abs(z) === 5 ? 1.3 : 0.8;
      const y = size / 2 + 0.3;
      // Two squares, one turned by an eighth, read as a wheel.
      track.box(iron, [2.18, size, size], [x, y, z]).box(steel, [2.34, 0.26, 0.26], [x, y, z]);
      track.strut(iron, [x, y - 0.35 * size, z - 0.35 * size], [x, y + 0.35 * size, z + 0.35 * size], size);
    }
    for (const end of SIDES) for (const y of [0.55, 1, 1.45]) track.box(iron, [2.2, 0.16, 0.2], [x, y, 6 * end]);
  });

  const chassis = new PartTrim(structure, parts.chassis)
    .box(soot, [5, 0.9, 5], [0, 1.7, 0])
    .box(iron, [7.2, 0.14, 9.2], [0, 4.02, 0])
    .hazard([-3.4, 2.45, -4.55], [3.4, 2.45, -4.55], 0.7)
    .hazard([-3.4, 2.45, 4.55], [3.4, 2.45, 4.55], 0.7)
    // The dark cabinet sets off the blue switch.
    .box(soot, [1.9, 2, 0.5], [3, 4, -4.35])
    .box(OCHRE, [2.6, 1.5, 3.4], [1.9, 4.8, -2.3])
    .box(iron, [2.7, 0.14, 3.5], [1.9, 5.6, -2.3])
    .box(rust, [0.6, 1.1, 0.6], [1.2, 6.1, -3.2])
    .box(soot, [0.34, 2.4, 0.34], [1.2, 7.5, -3.2])
    .railing(cream, [-3.35, 4.05, 0.3], [-3.35, 4.05, 4.3])
    .railing(cream, [-3.35, 4.05, 4.3], [-0.6, 4.05, 4.3]);
  for (let slat = 0; slat < 5; slat++) chassis.box(soot, [2.66, 0.9, 0.22], [1.9, 4.8, -3.4 + 0.55 * slat]);
  for (const z of [-3, -0.6, 2.6])
    chassis.box(OCHRE, [7.08, 1.1, 1.7], [0, 3.2, z]).box(rust, [7.12, 0.5, 0.2], [0, 2.6, z + 0.5]);

  const cab = new PartTrim(structure, parts.cab)
    .box(glass, [3.88, 1.5, 1.5], [-1.7, 6.85, -1.45])
    .box(glass, [3.88, 1.2, 1.1], [-1.7, 7, -3.1])
    .box(glass, [2.9, 1.1, 0.1], [-1.7, 7, -4])
    .box(cream, [3.86, 0.3, 4.06], [-1.7, 5.4, -2])
    .box(soot, [3.9, 0.1, 0.45], [-1.7, 5.85, -2]);
  for (const x of [-3.05, -2.6, -2.15, -1.25, -0.8, -0.35]) cab.strut(glass, [x, 6.1, -0.26], [x, 7.7, -0.67], 0.46);

  const roof = new PartTrim(structure, parts.roof).box(0xe0762e, [0.45, 0.5, 0.45], [-3.1, 8.8, -3.6]);
  for (const x of [-3, -0.4])
    roof.box(soot, [0.8, 0.55, 0.5], [x, 8.8, 0]).box(0xfff3cf, [0.62, 0.38, 0.1], [x, 8.8, 0.27]);
}

export function trimExcavator(
  structure: DestructibleStructure,
  parts: Parts<'chassis' | 'boom' | 'stick' | 'bucket'>,
): void {
  const chassis = new PartTrim(structure, parts.chassis).box(steel, [2.5, 0.5, 0.5], [1, 5, 1]);
  const boom = new PartTrim(structure, parts.boom)
    .box(steel, [2, 0.55, 0.55], [1, 12, 8])
    .strut(OCHRE, [1, 5.4, 1.1], [1, 10.2, 4.2], 1)
    .strut(OCHRE, [1, 10.2, 4.2], [1, 12.3, 8], 1)
    .strut(soot, [1, 10.9, 4.2], [1, 12.9, 6.1], 0.62)
    .strut(steel, [1, 12.9, 6.1], [1, 14, 7.1], 0.3);
  const stick = new PartTrim(structure, parts.stick)
    .strut(OCHRE, [1, 14.1, 7], [1, 11.2, 8.9], 0.85)
    .strut(OCHRE, [1, 14.1, 7], [1, 9.2, 11.5], 0.5)
    .strut(soot, [1, 10.6, 10.9], [1, 8.4, 13.5], 0.52)
    .strut(steel, [1, 8.4, 13.5], [1, 5.8, 16.9], 0.26)
    .box(steel, [1.8, 0.45, 0.45], [1, 5.1, 16]);
  const bucket = new PartTrim(structure, parts.bucket)
    .strut(iron, [1, 4.8, 17.2], [1, 6, 16.9], 0.5)
    .box(steel, [5.1, 0.3, 0.9], [1, 2.12, 18.5]);
  for (const side of SIDES) {
    const x = 1 + 0.8 * side;
    chassis.box(iron, [0.3, 1.7, 2], [x + 0.1 * side, 4.8, 1]);
    boom.box(iron, [0.16, 1.6, 1.6], [x - 0.1 * side, 12, 8]).strut(soot, [x, 5.4, 1.5], [x, 8, 4.1], 0.42);
    boom.strut(steel, [x, 8, 4.1], [x, 10, 6.1], 0.22);
    stick.box(iron, [0.14, 1.2, 1.2], [x - 0.2 * side, 5.2, 15.9]);
    const cheek = 1 + 2.5 * side;
    bucket
      .strut(rust, [cheek, 4.9, 17.4], [cheek, 3.8, 17.8], 0.3)
      .strut(rust, [cheek, 3.8, 17.8], [cheek, 2.1, 18.9], 0.3);
  }
}

export function trimDrill(structure: DestructibleStructure, parts: Parts<'mast' | 'bit' | 'head'>): void {
  const mast = new PartTrim(structure, parts.mast)
    .box(iron, [2.8, 0.6, 4.6], [2.5, 27.6, 3.9])
    .box(0xc2482f, [2.3, 1, 2.3], [2.5, 26.2, 3])
    .box(cream, [2.28, 1, 2.28], [2.5, 25.2, 3])
    .box(0x5b8b9a, [1.9, 2.2, 2], [2.5, 22, 5.05])
    .box(soot, [2, 0.3, 2.1], [2.5, 21.4, 5.05])
    .box(iron, [1.5, 0.5, 1.7], [2.5, 6.4, 4.9])
    .strut(soot, [2.5, 23, 5.2], [2.5, 27.4, 5.6], 0.14)
    .strut(iron, [2.5, 17, 1.9], [2.5, 5.6, -2.4], 0.4)
    .strut(iron, [1.4, 15, 3], [-2.4, 4.1, 3], 0.4);
  for (let bay = 0; bay < 8; bay++) {
    const [low, high] = [5 + 2.5 * bay, 7.5 + 2.5 * bay];
    const lean = bay % 2 ? 0.95 : -0.95;
    for (const side of SIDES) {
      mast.strut(soot, [2.5 + 1.08 * side, low, 3 - lean], [2.5 + 1.08 * side, high, 3 + lean], 0.2);
      mast.strut(soot, [2.5 - lean, low, 3 + 1.08 * side], [2.5 + lean, high, 3 + 1.08 * side], 0.2);
    }
  }

  // The thread and the cutters show that it turns.
  const round = (angle: number, reach: number, y: number): Triple => [
    2.5 + reach * Math.sin(angle),
    y,
    5 + reach * Math.cos(angle),
  ];
  const bit = new PartTrim(structure, parts.bit);
  for (let piece = 0; piece < 30; piece++) {
    bit.strut(
      iron,
      round(1.26 * piece, 0.52, 7 + 0.4 * piece),
      round(1.26 * (piece + 1), 0.52, 7.4 + 0.4 * piece),
      0.2,
    );
  }
  const head = new PartTrim(structure, parts.head);
  for (let cutter = 0; cutter < 6; cutter++) {
    const angle = (cutter * Math.PI) / 3;
    head.strut(cutter % 2 ? steel : rust, round(angle, 1.55, 2.4), round(angle + 0.5, 0.25, 1.05), 0.3);
  }
}
