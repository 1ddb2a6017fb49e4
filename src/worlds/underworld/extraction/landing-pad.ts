import { Group, RingGeometry } from 'three';
import { STRUCTURE_GEOMETRIES } from '../../../engine/library';
import type { PointXZ } from '../../../math/vectors';
import { SIDES } from '../../../models/details/detail-colours';
import { addCaveMesh, mergeStaticMeshes } from '../view/cave-material';

const PLATE = 0x455964;
const MARKING = 0xd3b97c;
const LAMP = 0xffbb66;

/** The plate with its ring and "H", and a row of low lamps round it by which it is found across the lava. */
export function buildLandingPad({ x, z }: PointXZ): Group {
  const { box } = STRUCTURE_GEOMETRIES;
  const pad = new Group();
  addCaveMesh(pad, box, PLATE, [32, 0.16, 28], [x, 0.1, z]);
  addCaveMesh(pad, new RingGeometry(9, 9.5, 40), MARKING, [1, 1, 1], [x, 0.22, z], { rotation: [-Math.PI / 2, 0, 0] });
  addCaveMesh(pad, box, MARKING, [7, 0.1, 1], [x, 0.24, z]);
  for (const side of SIDES) {
    addCaveMesh(pad, box, MARKING, [1, 0.1, 9], [x + 3 * side, 0.24, z]);
    for (let step = -2; step <= 2; step++) {
      addCaveMesh(pad, box, MARKING, [3.4, 0.06, 0.4], [x + 6 * step, 0.2, z + 12.6 * side]);
      addCaveMesh(pad, box, PLATE, [0.8, 0.4, 0.8], [x + 15.3 * side, 0.3, z + 6.6 * step]);
      addCaveMesh(pad, box, LAMP, [0.55, 0.3, 0.55], [x + 15.3 * side, 0.65, z + 6.6 * step], { glows: true });
    }
  }
  return mergeStaticMeshes(pad);
}
