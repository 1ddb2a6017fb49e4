/*
 * Adds trim to finished road vehicles, rail cars and aircraft through three separate entry points.
 * Each reads sizes from mesh.scale and places boxes and struts from the middle of the piece,
 * mirrored with the signs in SIDES. Some offsets are fractions of the piece and others fixed
 * lengths, so a change to a model's proportions can call for changes here. For road vehicles the
 * order of the pieces and, for loads, their exact size decide what is added.
 */
import type { Mesh } from 'three';
import type { RoadVehicleType } from '../../catalogues/road-vehicles';
import { decorateCargo } from './cargo-details';
import { addDetailBox, addDetailStrut } from './detail-boxes';
import { DetailColours, SIDES } from './detail-colours';
import { decorateVessel } from './part-details';
import { decorateSurface } from './surface-details';

const { steel, pale, slate, amber } = DetailColours;

/** The body is the second piece of the list, a car's cabin the third. */
export function decorateRoadVehicle(pieces: readonly Mesh[], type: RoadVehicleType): void {
  const body = pieces[1];
  // A list without a second piece is left wholly undecorated.
  if (!body) return;
  trimBody(body);
  if (type === 'car') {
    // The cabin may be missing; the front is trimmed all the same.
    if (pieces[2]) trimCarCabin(pieces[2]);
    trimCarFront(body);
    return;
  }
  // Types other than 'car' all share this front.
  trimTruckFront(body);
  if (type === 'apc') trimPersonnelCarrier(body);
  // Loads have no fixed place in the list, so each piece is tested, the body included.
  for (const piece of pieces) trimLoad(piece, type);
}

/** Waist line, door seam, handle and steps on both sides. */
function trimBody(body: Mesh): void {
  const { x: sx, y: sy, z: sz } = body.scale;
  for (const a of SIDES) {
    addDetailBox(body, pale, [0.06, 0.075, 0.72 * sz], [a * (sx / 2 + 0.018), -0.14 * sy, 0]);
    // The seam crosses the waist line and stands out 0.0535 against its 0.048, so it stays visible
    // on top.
    addDetailBox(body, slate, [0.065, 0.7 * sy, 0.035], [a * (sx / 2 + 0.021), 0, 0.08 * sz]);
    addDetailBox(body, steel, [0.065, 0.065, 0.48], [a * (sx / 2 + 0.031), 0.19 * sy, -0.08 * sz]);
    for (const end of SIDES) {
      addDetailBox(body, steel, [0.24, 0.15, 0.18], [a * (sx / 2 + 0.04), -0.36 * sy, end * 0.39 * sz]);
    }
  }
}

/** Mirrors and wipers. */
function trimCarCabin(cabin: Mesh): void {
  // The offsets here are fixed and don't read the cabin's scale: they fit one size of cabin and
  // must be changed along with it.
  for (const a of SIDES) {
    addDetailBox(cabin, steel, [0.32, 0.17, 0.48], [2.05 * a, -0.25, 1.22]);
    // Reaches 0.02 further out and 0.045 higher than the box before it, so it shows at the side
    // and on top.
    addDetailBox(cabin, 0x89b5bf, [0.34, 0.1, 0.32], [2.06 * a, -0.17, 1.21]);
    addDetailStrut(cabin, steel, [0.5 * a, -0.33, 1.74], [0.8 * a, 0.12, 1.75], 0.055);
  }
}

function trimCarFront(body: Mesh): void {
  const front = body.scale.z / 2;
  addDetailBox(body, 0xe4dec1, [0.9, 0.23, 0.075], [0, -0.34, front + 0.041]);
  // Lies across the panel and stands out about 0.047 beyond it.
  addDetailBox(body, steel, [0.67, 0.05, 0.09], [0, -0.34, front + 0.08]);
}

/** Grille and wipers. */
function trimTruckFront(body: Mesh): void {
  const { x: sx, y: sy, z: sz } = body.scale;
  for (let j = 0; j < 5; j++) {
    // The slats are 0.16 apart whatever the height: with sy = 2 they run from -0.56 to 0.08.
    addDetailBox(body, slate, [0.52 * sx, 0.07, 0.07], [0, -0.28 * sy + 0.16 * j, sz / 2 + 0.047]);
  }
  for (const a of SIDES) {
    const z = sz / 2 + 0.072;
    addDetailStrut(body, pale, [0.34 * a * sx, 0.06, z], [0.29 * a * sx, 0.23 * sy, z], 0.06);
  }
}

/** Side doors with hinges, roof rails and a hatch. */
function trimPersonnelCarrier(body: Mesh): void {
  const { x: sx, y: sy } = body.scale;
  for (const a of SIDES) {
    // Doors, rails and hatch have fixed places along z, so they don't move when the body gets
    // longer or shorter.
    addDetailBox(body, steel, [0.07, 0.55, 1.05], [a * (sx / 2 + 0.03), 0.12, -2]);
    for (const end of SIDES) {
      // The hinges sit just inside both ends of the door, at z = -2.48 and -1.52, and stand out
      // 0.041 further than it does.
      addDetailBox(body, pale, [0.08, 0.12, 0.11], [a * (sx / 2 + 0.066), 0.12, -2 + end * 0.48]);
    }
    addDetailStrut(body, pale, [1.75 * a, 0.52 * sy, -3.4], [1.75 * a, 0.52 * sy, -2.3], 0.08);
  }
  addDetailBox(body, steel, [2.1, 0.16, 1.55], [0, sy / 2 + 0.05, -3.35]);
}

/** Crates, side boards and tanks are known by their size. */
function trimLoad(piece: Mesh, type: RoadVehicleType): void {
  // A tank must be long in its own y, the axis of a cylinder. Its tag 'tank' is not a tapered one,
  // so decorateVessel adds the plate too.
  const { x, y, z } = piece.scale;
  if (type === 'truck') {
    // Crates are 1.5 wide and 1.35 high; the tolerance of 0.01 absorbs rounding. A change to the
    // crate size in the model has to be repeated here, or crates lose their trim.
    if (Math.abs(x - 1.5) < 0.01 && Math.abs(y - 1.35) < 0.01) decorateCargo(piece, 'crate');
    else if (z > 6 && x < 0.3) decorateSurface(piece, 'wood');
  } else if (type === 'tanker' && y > 6 && x > 3) decorateVessel(piece, 'tank');
}

export function decorateRailCar(hull: Mesh, cabin: Mesh | undefined, isLocomotive: boolean): void {
  const { x: sx, y: sy, z: sz } = hull.scale;
  for (const a of SIDES) {
    for (let j = 0; j < 7; j++) {
      // Seven ribs from -0.36 to 0.36 of the length, with the middle one at 0. The three boxes
      // after them each stand out further, so none sinks into the ribs.
      addDetailBox(hull, steel, [0.07, 0.85 * sy, 0.07], [a * (sx / 2 + 0.034), 0, 0.12 * sz * (j - 3)]);
    }
    addDetailBox(hull, pale, [0.06, 0.12, 0.9 * sz], [a * (sx / 2 + 0.046), 0.3 * sy, 0]);
    addDetailBox(hull, amber, [0.07, 0.4, 0.65], [a * (sx / 2 + 0.064), -0.18 * sy, 0]);
    addDetailBox(hull, slate, [0.08, 0.06, 0.5], [a * (sx / 2 + 0.104), -0.18 * sy, 0]);
    // A locomotive without a cabin keeps just the trim shared by both sorts, and a wagon ignores
    // any cabin passed in.
    if (isLocomotive && cabin) {
      addDetailBox(cabin, 0x7ba7b1, [0.065, 0.9, 1.7], [2.12 * a, 0.13, 0.2]);
      addDetailBox(cabin, steel, [0.075, 0.06, 1.8], [2.17 * a, -0.35, 0.2]);
      addDetailBox(cabin, steel, [0.075, 0.06, 1.8], [2.17 * a, 0.6, 0.2]);
      for (let j = 0; j < 3; j++) {
        addDetailBox(hull, pale, [0.25, 0.06, 1.3], [2.4 * a, -0.44 * sy + 0.3 * j, -0.36 * sz]);
      }
    } else if (!isLocomotive) {
      // The door stands out 0.11, beyond the ribs at 0.069, and its two fittings further still.
      addDetailBox(hull, steel, [0.08, 0.92 * sy, 2.35], [a * (sx / 2 + 0.07), 0, 0.3]);
      addDetailBox(hull, pale, [0.1, 0.1, 1.9], [a * (sx / 2 + 0.12), 0.35 * sy, 0.3]);
      addDetailBox(hull, amber, [0.14, 0.18, 0.5], [a * (sx / 2 + 0.13), 0, 1.2]);
    }
  }
}

export function decorateAircraft(body: Mesh, wing: Mesh, cabin: Mesh): void {
  const { x: sx, y: sy, z: sz } = body.scale;
  const { x: wx, y: wy, z: wz } = wing.scale;
  const { x: cx, y: cy, z: cz } = cabin.scale;
  for (const a of SIDES) {
    for (let j = 0; j < 5; j++) {
      // Five windows from -0.18 to 0.26 of the length: on a body of 15 they lie from -2.7 to 3.9,
      // 1.65 apart.
      const z = (-0.18 + 0.11 * j) * sz;
      addDetailBox(body, 0x84b4bd, [0.035, 0.18, 0.34], [a * (sx / 2 + 0.018), 0.14 * sy, z]);
    }
    addDetailBox(body, 0xb9c5b8, [0.04, 0.1, 0.74 * sz], [a * (sx / 2 + 0.025), -0.23 * sy, 0]);
    addDetailBox(wing, 0xdfbb71, [0.18 * wx, 0.028, 0.78 * wz], [0.34 * a * wx, wy / 2 + 0.018, 0]);
    const z = cz / 2 + 0.02;
    // Here the sign picks the upper or lower bar, not a side: both run across the full front of
    // the cabin.
    addDetailStrut(cabin, slate, [-0.45 * cx, 0.36 * a * cy, z], [0.45 * cx, 0.36 * a * cy, z], 0.055);
  }
}
