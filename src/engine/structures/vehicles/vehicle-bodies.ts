/*
 * Builds what stands on the chassis box of a road vehicle, with one recipe per type.
 * buildRoadVehicleModel lays the chassis first and then calls the recipe, which returns nothing
 * and leaves its results in the lists and group of the VehiclePieces. Pieces made as details are
 * later drawn instanced; the others that hang directly in the group are merged into one body mesh.
 */
import { Group, Object3D } from 'three';
import type { RoadVehicleType } from '../../../catalogues/road-vehicles';
import { VehicleColours } from './vehicle-colours';
import type { VehiclePieces } from './vehicle-pieces';

const { dark, glass } = VehicleColours;
const SIDES = [-1, 1] as const;

/** What stands on the chassis of each type. */
export const vehicleBodies: Readonly<Record<RoadVehicleType, (pieces: VehiclePieces, paint: number) => void>> = {
  car(pieces, paint) {
    pieces.box(paint, [4.1, 1.1, 7.8], [0, 1.7, 0]);
    pieces.box(paint, [3.6, 1.25, 3.4], [0, 2.75, -0.35]);
    // The panes must stand proud of the cabin to show: its front is at -0.35 + 1.7 = 1.35, the
    // glass reaches 1.44.
    for (const z of [-2.08, 1.39]) pieces.detailBox(glass, [3.26, 0.78, 0.1], [0, 2.8, z]);
    for (const s of SIDES) {
      pieces.detailBox(glass, [0.08, 0.73, 2.8], [1.83 * s, 2.8, -0.35]);
      pieces.detailBox(dark, [0.1, 0.8, 0.1], [1.9 * s, 2.8, -0.45]);
      pieces.detailBox(dark, [0.12, 0.1, 0.45], [2.09 * s, 2.16, -0.9]);
    }
  },

  truck(pieces, paint) {
    addLorryCab(pieces, paint);
    pieces.box(0x8b7655, [4.4, 0.25, 6.6], [0, 1.7, -1.6]);
    for (const s of SIDES) pieces.box(paint, [0.17, 1.5, 6.6], [2.15 * s, 2.45, -1.6]);
    pieces.box(paint, [4.4, 1.5, 0.17], [0, 2.45, -4.8]);
    for (const s of SIDES) {
      for (const z of [-3.5, -1.3, 0.9]) {
        pieces.box(0xb69a65, [1.5, 1.35, 1.5], [0.92 * s, 2.5, z]);
        // Larger than the crate, so that 0.02 shows above it and 0.03 at each end.
        pieces.detailBox(dark, [0.08, 1.39, 1.56], [0.92 * s, 2.5, z]);
      }
    }
  },

  tanker(pieces, paint) {
    addLorryCab(pieces, paint);
    pieces.cylinder(0xc6c5ad, [3.9, 6.6, 3.9], [0, 3, -1.7], 'z');
    for (const z of [-4.4, -1.7, 1]) pieces.detailCylinder(0xb07043, [4.01, 0.18, 4.01], [0, 3, z], 'z');
    pieces.detailBox(dark, [0.6, 0.25, 6.3], [0, 5, -1.7]);
    for (const z of [-3.5, -0.6]) pieces.detailBox(0x8b9387, [0.7, 0.25, 0.7], [0, 5.07, z]);
  },

  apc(pieces, paint) {
    pieces.box(paint, [4.9, 2, 9.7], [0, 2.1, 0]);
    // Tilting it after its making still counts, as matrices are taken when the model is assembled;
    // the front edge dips.
    pieces.box(paint, [4.7, 0.7, 2], [0, 2.7, 4.1]).rotation.x = 0.25;
    for (const s of SIDES) {
      for (const z of [-2.9, -0.8, 1.5]) pieces.detailBox(0x3d5043, [0.07, 0.4, 0.85], [2.47 * s, 2.4, z]);
    }
    addTurret(pieces, paint);
    for (const z of [-3, 1.7]) pieces.detailCylinder(0x859071, [1.25, 0.15, 1.25], [0, 3.17, z]);
    for (const s of SIDES) {
      for (let k = 0; k < 3; k++) {
        pieces.detailBox(dark, [0.2, 0.2, 0.65], [1.4 * s, 3.12, -2 + 0.25 * k]).rotation.y = 0.5 * s;
      }
    }
    pieces.detailBox(dark, [0.09, 2.6, 0.09], [-1.6, 4, -3.6]);
  },
};

/**
 * Recipes call this first, which puts the cab's box right after the chassis in the ordered parts.
 */
function addLorryCab(pieces: VehiclePieces, paint: number): void {
  pieces.box(paint, [4.25, 2.6, 3.6], [0, 2.5, 3.6]);
  pieces.detailBox(glass, [3.75, 1, 0.1], [0, 3, 5.43]);
  for (const s of SIDES) {
    pieces.detailBox(glass, [0.08, 0.95, 1.9], [2.15 * s, 3, 3.5]);
    pieces.detailBox(dark, [0.42, 0.18, 1.3], [2.28 * s, 1.5, 3.4]);
    pieces.detailBox(dark, [0.28, 0.9, 0.28], [2.6 * s, 3.1, 4.4]);
    pieces.detailBox(0xa9b3a4, [0.4, 0.65, 0.12], [2.6 * s, 3.3, 4.5]);
  }
}

/** The gun turns with its turret; rounds leave from the muzzle point. */
function addTurret(pieces: VehiclePieces, paint: number): void {
  const turret = new Group();
  turret.position.set(0, 3.2, -0.8);
  pieces.g.add(turret);
  // Hung in the turret instead of the main group, so the body merge passes it over and it can
  // still turn.
  pieces.cylinder(paint, [2.15, 0.8, 2.15], [0, 0.3, 0], undefined, turret);
  pieces.box(dark, [0.24, 0.24, 3.5], [0, 0.6, 2.1], turret);
  const muzzle = new Object3D();
  // The far end of the barrel: 2.1 + 3.5 / 2 = 3.85.
  muzzle.position.set(0, 0.6, 3.85);
  turret.add(muzzle);
  Object.assign(pieces.g.userData, { turret, muzzle });
}
