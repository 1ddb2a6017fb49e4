import type { Mesh } from 'three';
import { addDetailBox } from '../../../models/details/detail-boxes';
import { DetailColours, SIDES } from '../../../models/details/detail-colours';
import type { DestructibleStructure } from '../model/destructible-structure';
import { trimsOf } from '../model/part-trim';

const { pale, slate } = DetailColours;
const WHITE = 0xeae6d6;
const GLASS = 0x80bfcb;
const BUOY = 0xe0703f;

/** Waterline, portholes, the lower cabin's windows and the funnel's band. */
export function trimShip(ship: DestructibleStructure): void {
  for (const { mesh } of trimsOf(ship, 'hullPlate')) if (mesh.position.y > 0) trimPlate(mesh);
  for (const wall of trimsOf(ship, 'bridge')) {
    const { position, scale } = wall.mesh;
    const { x, z } = position;
    if (scale.x < scale.z) {
      for (const end of SIDES) wall.box(slate, [0.32, 0.5, 0.5], [x, 5.9, z + end]);
      wall.box(BUOY, [0.42, 0.6, 0.6], [x, 5.9, z]);
    } else if (z > 0) wall.box(GLASS, [2.1, 1, 0.3], [x, 7.45, z]);
  }
  for (const roof of trimsOf(ship, 'roof')) {
    const { z } = roof.mesh.position;
    for (const side of SIDES) roof.railing(WHITE, [4.25 * side, 8.75, z - 1.8], [4.25 * side, 8.75, z + 1.8], 0.9);
  }
  for (const funnel of trimsOf(ship, 'funnel')) funnel.box(WHITE, [3.5, 0.6, 3.7], [0, 11.75, 3]);
}

function trimPlate(plate: Mesh): void {
  const { z: length } = plate.scale;
  addDetailBox(plate, slate, [0.32, 0.45, length + 0.1], [0, -0.75, 0]);
  addDetailBox(plate, WHITE, [0.4, 0.24, length + 0.1], [0, 0.9, 0]);
  for (const along of [-0.3, 0, 0.3]) {
    addDetailBox(plate, pale, [0.3, 0.5, 0.5], [0, 0.2, along * length]);
    addDetailBox(plate, slate, [0.36, 0.34, 0.34], [0, 0.2, along * length]);
  }
}
