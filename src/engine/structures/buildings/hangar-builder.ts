/*
 * Assembles a hangar whose columns stand on the foundation and carry the cladding, lintels, roof
 * and lights, then has it trimmed and batched. The walls close three sides; the one at +z stays
 * open under its lintels.
 */
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import { trimHangar } from './hangar-trim';

/** A hall for three guests. It stands until the last of its eight columns is gone. */
export function buildHangar(ctx: StructureContext, site: FlatPose): DestructibleStructure {
  const hangar = new DestructibleStructure(ctx, { ...site, kind: 'hangar', name: 'АНГАР НА ЗАПЧАСТИ', reward: 300 });
  const foundation = hangar.part(0x8b918b, [48, 0.35, 26], [0, -0.17, 0], { tag: 'foundation', hp: 150 });
  const columns = [-24, -8, 8, 24].flatMap((x) =>
    [-13, 13].map((z) =>
      hangar.part(0x485b60, [0.55, 10, 0.55], [x, 5, z], { tag: 'column', hp: 46, supports: [foundation] }),
    ),
  );

  // One options object serves all the sheets, and each sheet names every column as a support.
  const cladding = { tag: 'cladding', hp: 28, supports: columns };
  for (const side of [-1, 1]) {
    for (let i = 0; i < 5; i++) hangar.part(0x9baeb0, [0.25, 8.8, 5], [side * 24, 4.6, -10 + 5 * i], cladding);
  }
  // Eight sheets of 6 m cover the back from −24 to 24.
  for (let i = 0; i < 8; i++) hangar.part(0x9baeb0, [6, 8.8, 0.25], [-21 + 6 * i, 4.6, -13], cladding);
  for (const x of [-16, 0, 16]) {
    hangar.part(0x485b60, [15.7, 0.55, 0.55], [x, 9.8, 13], { tag: 'lintel', hp: 35, supports: columns });
  }
  for (const x of [-18, -6, 6, 18]) {
    hangar.part(0x5a7075, [11.9, 0.28, 27], [x, 10.15, 0], { tag: 'roof', hp: 45, supports: columns });
  }
  for (const x of [-16, 0, 16]) {
    hangar.part(0xe5c573, [2, 0.3, 0.22], [x, 8.7, 13.35], { tag: 'light', hp: 10, supports: columns });
    // Lies just above the foundation, whose top is at 0.005 m, and does not collide.
    hangar.part(0xe4c676, [0.18, 0.03, 19], [x - 7, 0.025, 1], {
      tag: 'parking',
      hp: 8,
      supports: [foundation],
      collide: false,
    });
  }
  // Finds its parts by tag, so it must come after all of them.
  trimHangar(hangar);
  return hangar.batch();
}
