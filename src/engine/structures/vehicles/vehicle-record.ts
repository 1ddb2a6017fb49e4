import { Vector3 } from 'three';
import { ROAD_VEHICLE_SPECS, type RoadVehicleSpec, type RoadVehicleType } from '../../../catalogues/road-vehicles';
import type { Point3, PointXZ } from '../../../math/vectors';
import type { TrafficContext, VehicleClimate } from '../../contracts/structure-context';
import { buildRoadVehicleModel, type VehicleModel } from './vehicle-model';

/** In world axes; the flat map needs no height. */
export type Waypoint = PointXZ & { y?: number };

/** All that a vehicle goes on from, whether it was drawn by lot or captured on another map. */
export interface VehicleRecord {
  type: RoadVehicleType;
  spec: RoadVehicleSpec;
  climate?: VehicleClimate;
  /** A restored vehicle stands where its model's group stands. */
  model: VehicleModel;
  patrol: boolean;
  route: readonly Waypoint[] | null;
  /** These four are in the coordinates of the site or the flat map. */
  yaw: number;
  phase: number;
  orbitRadius: number;
  centre: PointXZ;
  /** What is absent is as in a new vehicle. */
  routeIndex?: number;
  hp?: number;
  radius?: number;
  hitR?: number;
  speed?: number;
  cool?: number;
}

/** Where no climate decides. */
const PAINTS = [0xc94f3d, 0x4e7597, 0xb9a55c, 0x648363] as const;

/** A new vehicle, not yet set on the ground. The order of the random draws is part of the map. */
export function drawVehicle(
  ctx: TrafficContext,
  x: number,
  z: number,
  patrol = false,
  wanted: RoadVehicleType = 'car',
  route: readonly Waypoint[] | null = null,
): VehicleRecord {
  if (ctx.surface && !ctx.toWorld) throw new Error('Radial RoadVehicle requires a globe site context');
  const climate = ctx.climate?.(x, z);
  const type = typeFor(ctx, wanted in ROAD_VEHICLE_SPECS ? wanted : 'car', climate);
  const paint = climate?.paint ?? PAINTS[ctx.randomInt(0, PAINTS.length - 1)];
  const model = buildRoadVehicleModel(ctx, type, paint, climate?.id);
  const yaw = ctx.random(0, 2 * Math.PI);
  const phase = ctx.random(0, 2 * Math.PI);
  const orbitRadius = ctx.random(23, 38);
  const centre = { x: x - Math.sin(phase) * orbitRadius, z: z - Math.cos(phase) * orbitRadius };

  const { g } = model;
  const place: Point3 = ctx.surface ? ctx.toWorld(new Vector3(x, 0, z)) : { x, y: 0, z };
  g.position.copy(place);
  g.rotation.y = yaw;
  if (ctx.surface) g.quaternion.premultiply(ctx.pose.quaternion);
  return { type, spec: ROAD_VEHICLE_SPECS[type], climate, model, patrol, route, yaw, phase, orbitRadius, centre };
}

/** Each climate has its own vehicles; only the temperate one takes whatever was asked for. */
function typeFor(ctx: TrafficContext, type: RoadVehicleType, climate?: VehicleClimate): RoadVehicleType {
  if (!climate || climate.id === 'temperate' || climate.types.includes(type)) return type;
  return climate.types[ctx.randomInt(0, climate.types.length - 1)] ?? type;
}
