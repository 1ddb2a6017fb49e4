import { type Body, type ConvexPolyhedron, type RaycastVehicle, Vec3 } from 'cannon-es';
import { HullShape } from '../../physics/bodies/hull-shape';
import { MarkedBody } from '../../physics/bodies/marked-body';

/** What a tank's size and speed are read from. */
export interface TankBuild {
  /** kg */
  mass: number;
  /** m/s */
  speed: number;
  /** Factors on the hull and the wheel base; 0 and absent count as 1. */
  width?: number;
  length?: number;
}

export const chassisDamping = { linearDamping: 0.06, angularDamping: 0.45 };

/** Height of the chassis' centre over the root of the tank's model, m. */
export const ROOT_OFFSET = 1.8;

/** The hull from the side, (z, y): its belly rises at nose and tail, so that it climbs what it runs into. */
const PROFILE = [
  [-3.05, -0.15],
  [-2.35, -0.65],
  [2.35, -0.65],
  [3.05, -0.15],
  [3.05, 0.65],
  [-3.05, 0.65],
] as const;

export function chassisHullShape({ width, length }: Pick<TankBuild, 'width' | 'length'>): ConvexPolyhedron {
  const side = 1.95 * (width || 1);
  const outline = (x: number): Vec3[] => PROFILE.map(([z, y]) => new Vec3(x, y, z * (length || 1)));
  const belts = PROFILE.map((_, corner) => {
    const next = (corner + 1) % PROFILE.length;
    return [corner, corner + 6, next + 6, next];
  });
  return new HullShape({
    vertices: [...outline(-side), ...outline(side)],
    faces: [[0, 1, 2, 3, 4, 5], [11, 10, 9, 8, 7, 6], ...belts],
  });
}

export function createChassis(build: TankBuild): Body {
  const chassis = new MarkedBody({ mass: build.mass, ...chassisDamping, allowSleep: false });
  chassis.addShape(chassisHullShape(build));
  return chassis;
}

/** Four wheel rays stand for two tracks: rear to front, the −x side first. `lift` is the height of the model's soles, m. */
export function addWheels(vehicle: RaycastVehicle, { width, length }: TankBuild, lift = 0): void {
  for (const z of [-2.65, 2.65]) {
    for (const x of [-1.85, 1.85]) {
      vehicle.addWheel({
        chassisConnectionPointLocal: new Vec3(x * (width || 1), lift - 0.55, z * (length || 1)),
        radius: 0.72,
        suspensionRestLength: 0.58,
        suspensionStiffness: 48,
        dampingRelaxation: 4,
        dampingCompression: 4.8,
        maxSuspensionForce: 95000,
        maxSuspensionTravel: 0.45,
        frictionSlip: 2.8,
        rollInfluence: 0.18,
      });
    }
  }
}
