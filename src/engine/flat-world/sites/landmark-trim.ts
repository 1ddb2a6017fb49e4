import { DetailColours, SIDES } from '../../../models/details/detail-colours';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';
import { trimsOf } from '../../structures/model/part-trim';

const { steel, pale, slate, amber } = DetailColours;
const GLASS = 0x5f93a3;
const WHITE = 0xeae6d6;
const RED = 0xc2533f;
const TIMBER = 0x8a6f50;
const LAMP = 0xffe2a6;

export function trimAirport(airport: DestructibleStructure): void {
  for (const wall of trimsOf(airport, 'wall')) {
    const { x } = wall.mesh.position;
    for (const z of [-3.6, 0, 3.6]) {
      wall.box(WHITE, [1.12, 2, 2.6], [x, 5.4, z]).box(GLASS, [1.2, 1.6, 2.2], [x, 5.4, z]);
    }
    wall.box(steel, [1.4, 2.8, 1.8], [x, 1.4, 0]).box(RED, [2.6, 0.2, 2.6], [x, 3, 0]);
  }
  for (const room of trimsOf(airport, 'control')) {
    room.box(WHITE, [20.3, 1, 12.3], [0, 8.6, 0]);
    // The checks by which a pilot knows the tower.
    for (let check = -4; check <= 4; check += 2) room.box(RED, [2, 0.9, 12.4], [2.1 * check, 8.6, 0]);
    for (const z of [-3, 0, 3]) room.box(steel, [20.1, 2.4, 0.12], [0, 10.3, z]);
  }
  for (const roof of trimsOf(airport, 'roof')) {
    for (const side of SIDES) {
      roof.railing(WHITE, [-10.7, 12.25, 7.7 * side], [10.7, 12.25, 7.7 * side]);
      roof.railing(WHITE, [10.7 * side, 12.25, -7.7], [10.7 * side, 12.25, 7.7]);
    }
    roof.box(pale, [3.4, 1.6, 2.6], [-6, 13, -2]).box(slate, [2.6, 1, 2.7], [-6, 13, -2]);
    roof.box(steel, [0.4, 2.4, 0.4], [6, 13.4, 2]).box(RED, [3.6, 0.9, 0.3], [6, 14.8, 2]);
  }
  for (const mast of trimsOf(airport, 'antenna')) {
    mast.box(RED, [0.55, 0.5, 0.55], [0, 19.2, 0]).box(pale, [2.4, 0.12, 0.12], [0, 18, 0]);
  }
}

export function trimDock(dock: DestructibleStructure): void {
  for (const deck of trimsOf(dock, 'deck')) {
    for (const side of SIDES) {
      deck.hazard([-11, 0.3, 9.9 * side], [11, 0.3, 9.9 * side], 0.3, 0.5);
      deck.box(TIMBER, [0.5, 0.5, 19.2], [11 * side, 0.3, 0]);
      for (const z of [-7, 0, 7]) {
        deck.box(TIMBER, [0.7, 3, 0.7], [11.4 * side, -0.2, z]).box(pale, [0.8, 0.15, 0.8], [11.4 * side, 1.3, z]);
      }
      for (const x of [-5, 5]) {
        deck.box(slate, [0.5, 0.6, 0.5], [x, 0.7, 8.6 * side]).box(slate, [1.1, 0.22, 0.6], [x, 1.05, 8.6 * side]);
      }
    }
  }
  for (const head of trimsOf(dock, 'bollard')) {
    const { x } = head.mesh.position;
    head.box(LAMP, [1.1, 1, 1.1], [x, 10, 0]).box(x < 0 ? RED : 0x4f8468, [1.6, 0.3, 1.6], [x, 10.65, 0]);
  }
}

export function trimCableStation(station: DestructibleStructure): void {
  for (const pole of trimsOf(station, 'support')) {
    const { x } = pole.mesh.position;
    pole.box(pale, [1.6, 1.2, 1.6], [x, 0, 0]);
    for (const side of SIDES) pole.strut(steel, [x, 6.4, 0], [x, 8.6, 1.7 * side], 0.2);
  }
  for (const beam of trimsOf(station, 'crossbar')) {
    for (const side of SIDES) {
      beam.hazard([-4, 9, 2 * side], [4, 9, 2 * side], 0.5);
      beam.railing(amber, [3.85 * side, 9.4, -1.85], [3.85 * side, 9.4, 1.85]);
    }
  }
}
