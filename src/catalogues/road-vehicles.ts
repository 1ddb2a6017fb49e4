import type { Triple } from '../math/vectors';

export type RoadVehicleType = 'car' | 'truck' | 'tanker' | 'apc';

export interface VehicleSolid {
  readonly size: Readonly<Triple>;
  /** Of its centre, from the ground under the middle of the vehicle; z runs to the front. */
  readonly position: Readonly<Triple>;
}

export interface RoadVehicleSpec {
  readonly name: string;
  /** kg */
  readonly mass: number;
  /** m, as the two below; the height is that of the collision box, not of the model. */
  readonly width: number;
  readonly length: number;
  readonly height: number;
  readonly wheelRadius: number;
  /** Places of the axles along the vehicle, the front one first, m. */
  readonly axles: readonly number[];
  readonly hp: number;
  /** m/s */
  readonly speed: number;
  /** Points. */
  readonly reward: number;
  /** What it lies on when it is overturned, m. */
  readonly roof: readonly VehicleSolid[];
}

const CAB: VehicleSolid = { size: [3.9, 2.6, 3.3], position: [0, 2.5, 3.6] };

export const ROAD_VEHICLE_SPECS: Readonly<Record<RoadVehicleType, RoadVehicleSpec>> = Object.freeze({
  car: {
    name: 'ЛЕГКОВУШКА',
    mass: 2200,
    width: 4.1,
    length: 7.8,
    height: 1.25,
    wheelRadius: 0.75,
    axles: [2.65, -2.65],
    hp: 48,
    speed: 8,
    reward: 20,
    roof: [{ size: [3.4, 1.2, 3.2], position: [0, 2.75, -0.35] }],
  },
  truck: {
    name: 'ГРУЗОВИК',
    mass: 8500,
    width: 4.5,
    length: 11.4,
    height: 1.4,
    wheelRadius: 0.85,
    axles: [3.7, -1.9, -3.7],
    hp: 85,
    speed: 6.5,
    reward: 90,
    roof: [CAB, { size: [4.4, 1.5, 6.6], position: [0, 2.45, -1.6] }],
  },
  tanker: {
    name: 'БЕНЗОВОЗ',
    mass: 10500,
    width: 4.5,
    length: 11.4,
    height: 1.4,
    wheelRadius: 0.85,
    axles: [3.7, -1.9, -3.7],
    hp: 75,
    speed: 5.5,
    reward: 130,
    roof: [CAB, { size: [3, 3.7, 6.6], position: [0, 3, -1.7] }],
  },
  apc: {
    name: 'БТР',
    mass: 16000,
    width: 4.9,
    length: 9.7,
    height: 1.65,
    wheelRadius: 0.85,
    axles: [3.3, 1.1, -1.1, -3.3],
    hp: 135,
    speed: 7.5,
    reward: 220,
    roof: [
      { size: [4.7, 1, 9], position: [0, 2.6, 0] },
      { size: [1.8, 0.8, 1.8], position: [0, 3.5, -0.8] },
    ],
  },
});
