import type { RoadVehicleSpec, VehicleSolid } from '../../../catalogues/road-vehicles';
import type { Triple } from '../../../math/vectors';
import { VehicleColours } from './vehicle-colours';
import type { VehiclePieces } from './vehicle-pieces';

const { dark, tyre } = VehicleColours;
const SIDES = [-1, 1] as const;
/** From the side of the body out to the middle of a wheel, m. */
export const WHEEL_OUTSIDE = 0.06;

/** What a hard climate adds to any vehicle. */
export function addClimateGear(pieces: VehiclePieces, spec: RoadVehicleSpec, climate?: string): void {
  const { width, length } = spec;
  const [x, y, z] = roofPlace(spec);
  if (climate === 'arctic') {
    pieces.detailBox(0x7eacb5, [width + 0.7, 0.85, 0.3], [0, 1.05, length / 2 + 0.25]);
    pieces.detailBox(0xecb96a, [1.8, 0.28, 0.8], [x, y + 0.14, z]);
  } else if (climate === 'desert') {
    pieces.detailBox(0x967553, [2.5, 0.17, 2.5], [x, y + 0.08, z]);
    for (const s of SIDES) pieces.detailBox(0x947b54, [0.6, 1, 0.6], [1.6 * s, 2, -length / 2 - 0.3]);
  } else if (climate === 'coast') {
    for (const s of SIDES) pieces.detailBox(0xe8924a, [0.23, 1.05, 1.6], [s * (width / 2 + 0.1), 2.7, -2]);
  }
}

/** Where something lies on the roof, at most 3 m ahead of the middle. */
function roofPlace({ roof }: RoadVehicleSpec): Triple {
  const [{ size, position }] = roof as readonly [VehicleSolid];
  const [, height, depth] = size;
  const [x, y, z] = position;
  return [x, y + height / 2, Math.min(3, z + depth / 2 - 1.25)];
}

/** Wheels with their hubs and mudguards, the front axle first, the −x side first. */
export function addRunningGear(pieces: VehiclePieces, { width, wheelRadius, axles }: RoadVehicleSpec): void {
  for (const z of axles) {
    for (const side of SIDES) {
      const diameter = 2 * wheelRadius;
      const x = side * (width / 2 + WHEEL_OUTSIDE);
      const wheel = pieces.wheel(tyre, [diameter, 0.62, diameter], [x, wheelRadius, z]);
      const hub = pieces.detailCylinder(0x9da58e, [0.55, 0.67, 0.55], [side * (width / 2 + 0.1), wheelRadius, z], 'x');
      Object.assign(wheel.userData, { hub, side });
      pieces.detailBox(dark, [0.45, 0.16, 1.7], [(side * width) / 2, diameter + 0.15, z]);
    }
  }
}

/** Bumpers and lamps at both ends, the grille and the spare wheel. */
export function addEnds(pieces: VehiclePieces, { width, length }: RoadVehicleSpec): void {
  for (const end of SIDES) {
    pieces.detailBox(dark, [width + 0.2, 0.35, 0.25], [0, 1.35, (end * length) / 2]);
    for (const s of SIDES) {
      const lamp = end > 0 ? 0xffdc9c : 0xbe5342;
      pieces.detailBox(lamp, [0.45, 0.32, 0.15], [s * (width / 2 - 0.55), 1.8, end * (length / 2 + 0.15)]);
    }
  }
  pieces.detailBox(dark, [1.7, 0.75, 0.1], [0, 2, length / 2 + 0.13]);
  for (let k = 0; k < 4; k++) {
    pieces.detailBox(0x9b9e8f, [1.5, 0.06, 0.03], [0, 1.73 + 0.18 * k, length / 2 + 0.2]);
  }
  pieces.detailCylinder(tyre, [1.4, 0.45, 1.4], [0, 1.9, -length / 2 - 0.25], 'z');
}
