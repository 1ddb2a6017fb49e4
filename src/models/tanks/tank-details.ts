/*
 * Hangs small boxes and struts on the hull, turret body and barrel of the tank built from plain
 * shapes. Positions are in metres from the centre of the mesh that carries them, stretched by the
 * class's width, length or turret factor where a detail must follow the shape.
 */
import type { Mesh } from 'three';
import type { TankClass } from '../../catalogues/tank-classes';
import { addDetailBox, addDetailStrut } from '../details/detail-boxes';
import { DetailColours, SIDES } from '../details/detail-colours';

const { steel, pale } = DetailColours;

/** Towing eyes, stowage, hatches and bolts of the tank that is built from plain parts. */
export function decorateTankModel(
  hull: Mesh,
  turretBody: Mesh,
  barrel: Mesh,
  { width: w, length: l, turret: k }: TankClass,
  hullColour: number,
): void {
  for (const a of SIDES) {
    addDetailBox(hull, steel, [0.32, 0.32, 0.08], [1.3 * a * w, -0.37, 3.4 * l]);
    addDetailBox(hull, pale, [0.13, 0.35, 0.08], [1.3 * a * w, -0.37, 3.455 * l]);
    addDetailStrut(hull, steel, [1.2 * a * w, 0.78, -2.5 * l], [1.2 * a * w, 0.78, -1.5 * l], 0.09);
    addDetailBox(hull, hullColour, [0.65, 0.23, 1.1], [1.77 * a * w, 0.68, -1.05 * l]);
    // The offsets -1.95, -0.65, 0.65 and 1.95 times `l` are even about the middle; 2.26 w lies
    // just past the hull's half width of 2.25 w.
    for (let j = 0; j < 4; j++) addDetailBox(hull, pale, [0.1, 0.1, 0.1], [2.26 * a * w, 0.04, 1.3 * (j - 1.5) * l]);

    for (let j = 0; j < 3; j++) {
      addDetailBox(turretBody, steel, [0.09, 0.13, 0.4], [1.7 * a * k, 0.12, -0.8 + 0.55 * j]);
    }
    addDetailStrut(turretBody, pale, [1.28 * a * k, 0.76, -1.05 * k], [1.28 * a * k, 0.76, 0.3 * k], 0.08);

    // The barrel's length runs along its own y, so 2.08 either way lands near its two ends.
    for (const b of SIDES) addDetailBox(barrel, steel, [0.05, 0.06, 0.36], [0.18 * a, 2.08 * b, 0.04]);
  }
  addDetailBox(hull, steel, [1.2 * w, 0.07, 0.1], [0, 0.83, 2.8 * l]);
  addDetailBox(hull, 0x63756e, [0.85, 0.16, 0.7], [0, 0.79, 1.65 * l]);

  for (let j = 0; j < 3; j++) addDetailBox(turretBody, pale, [0.18, 0.15, 0.18], [-0.51 + 0.18 * j, 0.87, -0.2]);
  addDetailBox(turretBody, steel, [0.25, 0.12, 0.35], [0.72, 0.84, 0.7]);
  addDetailBox(turretBody, 0x88bac3, [0.2, 0.08, 0.025], [0.72, 0.84, 0.88]);
}
