import { Vector3 } from 'three';
import { leastOf } from '../../../math/lists';
import { clamp, flatLength } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import {
  buildDistricts,
  type DistrictCoordinates,
  districtCoordinates,
  hasLake,
  type LakeDistrict,
  type PlanetLocation,
  WATER_LEVEL,
} from './districts';
import { emptyLakeSample, type LakeSample, lakeOutline, sampleLake } from './lakes';
import type { RiverSample } from './river';
import { MeridianRoute } from './route';
import {
  CELL_PLANET_DEFAULTS,
  DEFAULT_PLANET_SEED,
  isLightweightDetail,
  type PlanetDetail,
  SMALL_PLANET_RADIUS,
} from './settings';
import { FULL_DRAG_DEPTH, sphereWaterReading, type WaterReading } from './water-readings';

interface RoutePoint {
  readonly id: string;
  readonly normal: Vector3;
  readonly position: Vector3;
  /** The angle about the x axis, from the arrival point, rad. */
  readonly phase: number;
}

/** Lengths in m. */
export interface RouteSample {
  distance: number;
  phase: number;
  halfWidth: number;
  blend: number;
}

/** What the tracks stand in. */
export interface LocationSurface extends WaterReading {
  location: PlanetLocation | null;
  grip: number;
  shore: boolean;
  /** Null away from every lake's shore. */
  distanceToShore: number | null;
}

/** What the locations read of the ground that was built from them. */
interface LocatedTerrain {
  readonly center: Readonly<Point3>;
  h(direction: Readonly<Point3>): number;
  readonly riverSample?: (direction: Readonly<Point3>) => RiverSample;
}

interface LocationOptions {
  radius?: number;
  seed?: number;
  detail?: PlanetDetail | null;
}

/** The river's water stands a little higher than that of the lakes that it crosses, m. */
const RIVER_LIFT = 0.035;
const GRIP = { wading: 0.72, lostInDeepWater: 0.17, lostWhenWet: 0.18 };

const unit = new Vector3();
const fromCentre = new Vector3();
const lake = emptyLakeSample();

/** The geography that everything on a planet is laid out against. Points are taken from the planet's centre. */
export class PlanetLocations {
  readonly radius: number;
  readonly seed: number;
  readonly detail: PlanetDetail;
  readonly compact: boolean;
  /** Compact, yet large enough for a route that is carved and bends round the lakes. */
  readonly expanded: boolean;
  readonly locations: readonly PlanetLocation[];
  readonly lakes: readonly LakeDistrict[];
  readonly meridian: MeridianRoute;
  /** The last point repeats the first. */
  readonly route: readonly RoutePoint[];
  private terrain: LocatedTerrain | null = null;

  constructor({ radius = 1000, seed = DEFAULT_PLANET_SEED, detail = null }: LocationOptions) {
    if (!(radius > 10)) throw new Error('Planet location radius must exceed 10');
    this.radius = radius;
    this.seed = seed;
    this.compact = isLightweightDetail(radius, detail);
    this.detail = this.compact ? 'lightweight' : 'detailed';
    this.expanded = this.compact && radius > SMALL_PLANET_RADIUS;
    this.locations = buildDistricts(radius, seed, this.compact);
    this.lakes = this.locations.filter(hasLake);
    this.meridian = new MeridianRoute(radius, this.expanded ? this.lakes : []);
    const legs = this.expanded ? 128 : 32;
    this.route = Array.from({ length: legs + 1 }, (_, index) => {
      const phase = (index / legs) * 2 * Math.PI;
      const normal = this.routeNormal(phase);
      return { id: `meridian-${index}`, normal, position: normal.clone().multiplyScalar(radius), phase };
    });
  }

  /** Puts the districts and the route on that ground; null puts them back on the bare sphere. */
  setTerrain(terrain: LocatedTerrain | null): this {
    this.terrain = terrain;
    for (const { normal, position } of [...this.locations, ...this.route]) {
      position.copy(normal).multiplyScalar(this.groundRadius(normal));
    }
    return this;
  }

  frame({ normal, right, forward, position }: PlanetLocation) {
    return { normal: normal.clone(), right: right.clone(), forward: forward.clone(), position: position.clone() };
  }

  /** Where one arrives by walking x metres along a district's `right` and z along its `forward`. */
  point({ normal, right, forward }: PlanetLocation, x = 0, z = 0, lift = 0): Vector3 {
    const arc = flatLength(x, z);
    const place = normal.clone();
    if (arc >= 1e-8) {
      const angle = arc / this.radius;
      const aside = Math.sin(angle) / arc;
      place.multiplyScalar(Math.cos(angle));
      place.addScaledVector(right, x * aside).addScaledVector(forward, z * aside);
    }
    return place.multiplyScalar(this.groundRadius(place) + lift);
  }

  coordinates(location: PlanetLocation, point: Readonly<Point3>): DistrictCoordinates {
    const direction = unit.copy(point).normalize();
    return districtCoordinates(location, this.radius, direction, { u: 0, v: 0, distance: 0 });
  }

  /** From the middle of the district's lake to its shore, before its stretch; 0 without a lake. */
  boundary({ water }: PlanetLocation, angle: number): number {
    return water ? lakeOutline(water, angle) : 0;
  }

  /** The shore at an angle, in the district's coordinates. */
  waterPoint(location: PlanetLocation, angle: number, scale = 1, offset = 0): { u: number; v: number } {
    const reach = this.boundary(location, angle) * scale + offset;
    const [across, along] = location.water?.aspect ?? [1, 1];
    return { u: Math.cos(angle) * reach * across, v: Math.sin(angle) * reach * along };
  }

  waterSample(location: PlanetLocation, point: Readonly<Point3>): LakeSample | null {
    if (!hasLake(location)) return null;
    const direction = unit.copy(point).normalize();
    return sampleLake(location, this.radius, direction, emptyLakeSample());
  }

  /** Of districts that overlap, the one whose middle is nearest for its size. */
  at(point: Readonly<Point3>): PlanetLocation | null {
    unit.copy(point).normalize();
    const shareOf = ({ normal, radius }: PlanetLocation): number =>
      (Math.acos(clamp(unit.dot(normal), -1, 1)) * this.radius) / radius;
    return leastOf(this.locations, shareOf, 1) ?? null;
  }

  surface(point: Readonly<Point3>): LocationSurface {
    const { terrain, radius } = this;
    const nearLake = this.nearestShore(point);
    const location = nearLake ?? this.at(point);
    const shore = nearLake && this.waterSample(nearLake, point);
    const river = terrain?.riverSample?.(point);
    const level = river?.liquid ? river.surfaceHeight + RIVER_LIFT : (location?.water?.surfaceOffset ?? WATER_LEVEL);
    const reading = sphereWaterReading(point, {
      radius,
      center: terrain?.center,
      bedHeight: terrain ? terrain.h(fromCentre.copy(point).sub(terrain.center)) : level - (shore?.depth ?? 0),
      level,
      covered: Boolean(river?.liquid || shore?.liquid),
      wet: Math.max(river?.wet ?? 0, shore?.wet ?? 0),
    });
    const grip = reading.liquid
      ? GRIP.wading - GRIP.lostInDeepWater * Math.min(1, reading.depth / FULL_DRAG_DEPTH)
      : 1 - GRIP.lostWhenWet * reading.wet;
    return Object.assign(reading, {
      location,
      grip,
      shore: shore?.shore ?? false,
      distanceToShore: shore?.distanceToShore ?? null,
    });
  }

  routeNormal(phase: number, out = new Vector3()): Vector3 {
    return this.meridian.direction(phase, out);
  }

  routeSample(point: Readonly<Point3>): RouteSample {
    const phase = Math.atan2(point.z, point.y);
    const distance = this.meridian.distance(unit.copy(point).normalize().x, phase);
    return { distance, phase, halfWidth: CELL_PLANET_DEFAULTS.routeHalfWidth, blend: CELL_PLANET_DEFAULTS.routeBlend };
  }

  private groundRadius(direction: Vector3): number {
    return this.radius + (this.terrain?.h(direction) ?? 0);
  }

  /** The lake in whose water or wet band a point lies. */
  private nearestShore(point: Readonly<Point3>): LakeDistrict | null {
    const direction = unit.copy(point).normalize();
    const away = (district: LakeDistrict): number => {
      const { distanceToShore } = sampleLake(district, this.radius, direction, lake);
      return distanceToShore < district.water.wetWidth ? distanceToShore : Infinity;
    };
    return leastOf(this.lakes, away) ?? null;
  }
}

export function buildPlanetLocations(options: LocationOptions = {}): PlanetLocations {
  return new PlanetLocations(options);
}
