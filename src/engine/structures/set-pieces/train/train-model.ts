import { type BufferGeometry, type Group, type Mesh, MeshStandardMaterial, Vector3 } from 'three';
import type { Triple } from '../../../../math/vectors';
import { addDetailBox, addDetailStrut, bakeDetails } from '../../../../models/details/detail-boxes';
import { DetailColours, SIDES } from '../../../../models/details/detail-colours';
import { decorateRailCar } from '../../../../models/details/vehicle-details';
import type { FleetForms } from '../../../../models/fleet/fleet-forms';
import { addPartMesh, SET_PIECE_GEOMETRIES } from '../kit/set-piece-meshes';

interface CarModel {
  hull: Mesh;
  wheels: Mesh[];
  /** Boxes on top that fly off when the car goes up. */
  top: Mesh[];
}

type AddPart = (colour: number, size: Triple, position: Triple, geometry?: BufferGeometry) => Mesh;

const { steel, pale, slate, amber } = DetailColours;
const LOCOMOTIVE = 0x35444c;
const CABIN = 0x243039;
const CHIMNEY_IRON = 0x273238;
/** The locomotive's steel takes the light of the sky; painted like the wagons it would be a black hole. */
const enamel = {
  hull: new MeshStandardMaterial({ color: LOCOMOTIVE, flatShading: true, roughness: 0.5 }),
  cabin: new MeshStandardMaterial({ color: CABIN, flatShading: true, roughness: 0.5 }),
  chimney: new MeshStandardMaterial({ color: CHIMNEY_IRON, flatShading: true, roughness: 0.5 }),
};
const WAGONS = [0xd4854c, 0x62928e, 0xb75e47];
const PLOUGH = 0xb75e47;
export const IRON = 0x263138;
/** The chimney's mouth in the locomotive's frame, m. */
export const CHIMNEY = new Vector3(0, 2.95, 3.5);

/** Draws a car into its group: the locomotive, or the wagon of that number. */
export function buildCarModel(group: Group, index: number, forms?: FleetForms): CarModel {
  const add: AddPart = (colour, size, position, geometry) =>
    addPartMesh(group, colour, size, position, geometry, forms);
  const isLocomotive = index === 0;
  const hull = add(isLocomotive ? LOCOMOTIVE : WAGONS[index - 1]!, [4.7, 2.5, 11.4], [0, 0, 0]);
  const chassis = add(0x2c383d, [5, 0.4, 12], [0, -1.2, 0]);
  const wheels = [-4, 4].flatMap((z) =>
    [-2.2, 2.2].map((x) => {
      const wheel = add(IRON, [1.44, 0.48, 1.44], [x, -1.2, z], SET_PIECE_GEOMETRIES.cylinder);
      wheel.rotation.z = Math.PI / 2;
      return wheel;
    }),
  );
  trimChassis(chassis);
  const top = isLocomotive ? buildEngine(add, hull, chassis) : buildWagon(add, hull);
  decorateRailCar(hull, isLocomotive ? top[0] : undefined, isLocomotive);
  for (const mesh of [hull, chassis, ...top]) bakeDetails(mesh);
  return { hull, wheels, top };
}

/** Draw gear and buffers at both ends, and the frames that hold the wheels. */
function trimChassis(chassis: Mesh): void {
  for (const end of SIDES) {
    addDetailBox(chassis, slate, [1, 0.8, 0.14], [0, 0.4, 6.04 * end]);
    addDetailBox(chassis, steel, [0.46, 0.34, 0.85], [0, 0.65, 6.35 * end]);
    for (const side of SIDES) {
      addDetailBox(chassis, steel, [0.24, 0.24, 0.5], [1.6 * side, 0.45, 6.2 * end]);
      addDetailBox(chassis, pale, [0.62, 0.62, 0.1], [1.6 * side, 0.45, 6.48 * end]);
      addDetailBox(chassis, slate, [0.14, 0.3, 2.7], [2.52 * side, 0.02, 4 * end]);
      addDetailBox(chassis, pale, [0.12, 0.34, 0.34], [2.6 * side, 0, 4 * end]);
    }
  }
}

/** Cabin and window come off together when the boiler goes. */
function buildEngine(add: AddPart, hull: Mesh, chassis: Mesh): Mesh[] {
  const cabin = add(CABIN, [4.2, 2.5, 3.5], [0, 1.9, -3.3]);
  const window = add(0x89c9cf, [3.7, 0.8, 0.08], [0, 2.15, -1.5]);
  const chimney = add(CHIMNEY_IRON, [1.1, 1.6, 1.1], [0, 2.05, 3.5], SET_PIECE_GEOMETRIES.cylinder);
  add(0xffc45b, [4.75, 0.28, 0.1], [0, 0.8, 5.75]);
  for (const x of [-1.6, 1.6]) add(0xffdf91, [0.6, 0.6, 0.15], [x, -0.3, 5.78]);

  hull.material = enamel.hull;
  cabin.material = enamel.cabin;
  chimney.material = enamel.chimney;
  addDetailBox(chimney, steel, [1.3, 0.24, 1.3], [0, 0.76, 0]);
  addDetailBox(chimney, amber, [1.16, 0.12, 1.16], [0, 0.3, 0], [0, Math.PI / 4, 0]);
  bakeDetails(chimney);
  for (const side of SIDES) {
    addDetailBox(chassis, PLOUGH, [2.6, 1, 0.14], [1.15 * side, -0.1, 6.6], [-0.5, 0.42 * side, 0]);
    addDetailBox(cabin, amber, [0.2, 0.2, 1], [0.5 * side, 1.38, 0.7]);
    addDetailStrut(hull, pale, [2.1 * side, 1.85, -1.3], [2.1 * side, 1.85, 5.3], 0.07);
    for (let post = 0; post < 4; post++) {
      addDetailBox(hull, pale, [0.07, 0.6, 0.07], [2.1 * side, 1.55, -1.3 + 2.2 * post]);
    }
  }
  for (let louvre = 0; louvre < 5; louvre++)
    addDetailBox(hull, slate, [2.7, 0.1, 0.28], [0, 1.3, -0.9 + 0.55 * louvre]);
  addDetailBox(cabin, amber, [0.5, 0.34, 0.5], [0, 1.4, -0.9]);
  return [cabin, window];
}

function buildWagon(add: AddPart, hull: Mesh): Mesh[] {
  const roof = add(0x435354, [4.9, 0.28, 11.6], [0, 1.4, 0]);
  for (let rib = 0; rib < 7; rib++) addDetailBox(roof, 0x63756e, [4.7, 0.06, 0.06], [0, 0.17, (rib - 3) * 1.5]);
  for (const z of [-3, 3]) addDetailBox(roof, slate, [1.3, 0.2, 1.3], [0, 0.2, z]);
  for (const x of [-2.38, 2.38]) for (const z of [-3.8, 0, 3.8]) add(0xefe3ba, [0.05, 2.3, 0.12], [x, 0, z]);
  for (const side of SIDES) {
    const x = 2.45 * side;
    const z = -5 * side;
    for (const rail of SIDES) addDetailStrut(hull, pale, [x, -1.2, z + 0.28 * rail], [x, 1.5, z + 0.28 * rail], 0.06);
    for (let rung = 0; rung < 6; rung++) addDetailBox(hull, pale, [0.05, 0.05, 0.56], [x, -1 + 0.45 * rung, z]);
  }
  return [roof];
}
