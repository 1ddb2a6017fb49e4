import type { Triple } from '../../../math/vectors';
import { DetailColours, SIDES, shadeOf } from '../../../models/details/detail-colours';
import type { DestructibleStructure } from '../model/destructible-structure';
import { trimsOf } from '../model/part-trim';

const { steel, pale, slate, amber } = DetailColours;
const SANDBAG = 0xb5a57e;
const TURF = 0x6f8455;
const GLASS = 0x5f93a3;
const LAMP = 0xffe2a6;
const RED = 0xbb5749;

export function trimBunker(bunker: DestructibleStructure): void {
  for (const wall of trimsOf(bunker, 'wall')) {
    const side = Math.sign(wall.mesh.position.x);
    for (const z of [-10.9, 0, 10.9]) {
      wall.box(shadeOf(wall.mesh, 1.15), [0.4, 1.3, 3.2], [9.1 * side, 4.6, z]);
      wall.box(slate, [0.3, 0.45, 2.5], [9.2 * side, 4.55, z]);
    }
    wall.strut(RED, [9.45 * side, 6.7, -18], [9.45 * side, 6.7, 17], 0.22);
    wall.strut(RED, [9.45 * side, 0, 17], [9.45 * side, 6.8, 17], 0.22);
    wall.box(shadeOf(wall.mesh, 0.84), [1.7, 7.9, 1.4], [8.75 * side, 3.95, 19.3]);
    wall.box(LAMP, [0.6, 0.4, 0.3], [8.75 * side, 6, 20.1]);
    for (let row = 0; row < 3; row++) {
      for (let bag = 0; bag < 4 - row; bag++) {
        wall.box(SANDBAG, [0.8, 0.4, 1.1], [(10.1 - 0.06 * row) * side, 0.2 + 0.43 * row, 15 + 1.2 * bag + 0.6 * row]);
      }
    }
  }
  for (const gate of trimsOf(bunker, 'gate')) {
    const { x } = gate.mesh.position;
    gate.hazard([x - 1.9, 1.3, 19.7], [x + 1.9, 1.3, 19.7], 0.7);
    gate.box(pale, [0.14, 1.3, 0.2], [x - 1.5 * Math.sign(x), 3.2, 19.8]);
  }
  const porch = trimsOf(bunker, 'roof').at(-1);
  porch?.box(shadeOf(porch.mesh, 1), [16, 1.5, 0.7], [0, 7.35, 19.45]).hazard([-8, 7.1, 19.8], [8, 7.1, 19.8], 0.6);
  for (const cover of trimsOf(bunker, 'earthCover')) {
    cover.box(TURF, [20.4, 0.5, 36.4], [0, 11.2, -1]).box(TURF, [15, 0.7, 30], [0, 11.7, -1]);
    for (const [x, z] of [
      [-4, 9],
      [4, -2],
      [-3, -11],
    ] as const) {
      cover.box(steel, [0.8, 1.6, 0.8], [x, 12.7, z]).box(pale, [1.5, 0.3, 1.5], [x, 13.6, z]);
    }
    cover.strut(slate, [5, 12, 12], [5, 19, 12], 0.14).strut(slate, [4, 17.8, 12], [6, 17.8, 12], 0.1);
  }
}

export function trimCheckpoint(checkpoint: DestructibleStructure): void {
  for (const booth of trimsOf(checkpoint, 'booth')) {
    booth.box(pale, [1.5, 2.6, 0.34], [-7.8, 1.3, 2.17]).box(steel, [1.2, 2.4, 0.4], [-7.8, 1.25, 2.17]);
    booth.box(GLASS, [1.3, 1.1, 4.42], [-6, 2.3, 0]).box(pale, [1.5, 0.12, 4.6], [-6, 1.72, 0]);
  }
  for (const roof of trimsOf(checkpoint, 'roof')) {
    roof.box(RED, [5, 0.14, 5], [-7, 3.68, 0]).box(amber, [0.4, 0.45, 0.4], [-5.4, 4.05, 1.6]);
  }
}

export function trimWatchtower(tower: DestructibleStructure): void {
  for (const leg of trimsOf(tower, 'support')) {
    const { x, z } = leg.mesh.position;
    leg.box(pale, [1.1, 0.9, 1.1], [x, 0, z]);
  }
  for (const cabin of trimsOf(tower, 'cabin')) {
    cabin.box(GLASS, [3.1, 0.9, 2.3], [0, 17.2, 0]).box(GLASS, [2.3, 0.9, 0.1], [0, 17.2, -1.5]);
  }
  for (const roof of trimsOf(tower, 'roof')) {
    const pole = (y: number): Triple => [1.3, y, -1.3];
    roof.strut(slate, pole(18.1), pole(21.4), 0.09).box(RED, [1.3, 0.8, 0.06], [0.62, 20.9, -1.3]);
  }
  for (const platform of trimsOf(tower, 'platform')) {
    for (const side of SIDES) platform.box(steel, [5.6, 0.35, 0.25], [0, 14.7, 2.5 * side]);
  }
}
