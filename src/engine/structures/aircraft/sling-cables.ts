import { type BufferAttribute, type Object3D, Vector3 } from 'three';
import type { HelicopterCarrier } from '../../contracts/sub-world';

/** Where the cables leave the helicopter and meet the tank, in the frame of each, m. */
const ACROSS = [-1.6, 1.6];
const ALONG = [-2, 2];
const UNDER_HELICOPTER = 1;
const OVER_TANK = 3;

const end = new Vector3();

/** Draws the four cables from the helicopter down to the tank. */
export function updateSlingCables({ heli, cables }: HelicopterCarrier, tank: Object3D): void {
  heli.updateWorldMatrix(true, false);
  tank.updateWorldMatrix(true, false);
  const ends = cables.geometry.getAttribute('position') as BufferAttribute;
  let index = 0;
  for (const x of ACROSS) {
    for (const z of ALONG) {
      writeEnd(ends, index++, end.set(x, UNDER_HELICOPTER, z).applyMatrix4(heli.matrixWorld));
      writeEnd(ends, index++, end.set(x, OVER_TANK, z).applyMatrix4(tank.matrixWorld));
    }
  }
  ends.needsUpdate = true;
  cables.geometry.computeBoundingSphere();
}

function writeEnd(ends: BufferAttribute, index: number, { x, y, z }: Vector3): void {
  ends.setXYZ(index, x, y, z);
}
