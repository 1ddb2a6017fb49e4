import { Color, Group, Vector3, Vector4 } from 'three';
import { FORWARD, UP } from '../../../../math/axes';
import { fibonacciDirection } from '../../../../math/golden-spiral';
import { lcgRandom } from '../../../../math/random-streams';
import { clamp, isPositive, smoothBetween } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { hexColour, listOf } from '../../../cell-creatures';
import { districtCoordinates } from '../../../planet-trajectory';
import { arcBetween, basisAbout, directionAt } from '../arcs';
import type { BarePlanet } from '../bare-planet';
import {
  BIO_REGION_KINDS,
  type BioRegion,
  type District,
  footprint,
  placeRegions,
  REGION_ASPECTS,
  REGION_TABLE,
} from './bio-regions';

/** The planet's radius for which the lengths are given; a compact planet shrinks them. All in m. */
const TABLE_RADIUS = 1000;
const CLEAR = { from: 25, meridian: 65, district: 70 };
const CORRIDOR = { width: 28, reach: 100 };
const PHASE_SALT = 817;
const FAINTEST = 0.001;
const COVERAGE = { samples: 4096, threshold: 0.1 };

const direction = new Vector3();

/** Divides the free ground between the districts into named regions: the homes of raiders, fauna and activities. */
export class CellPlanetBiogeography {
  /** For seams; no planet has any yet. */
  readonly root = new Group();
  readonly radius: number;
  readonly center: Vector3;
  readonly regions: readonly BioRegion[];
  readonly uniforms: ReturnType<CellPlanetBiogeography['createUniforms']>;
  readonly coverage: ReturnType<CellPlanetBiogeography['measureCoverage']>;
  /** s */
  time = 0;
  private readonly scale: number;

  constructor(
    private readonly world: BarePlanet,
    { limit = 12 } = {},
  ) {
    if (!world.scene || !world.locations) throw new Error('Biogeography requires scene and existing locations');
    const { radius, center, compact } = world.terrain;
    this.radius = radius;
    this.center = center;
    this.scale = compact ? radius / TABLE_RADIUS : 1;
    this.regions = this.createRegions(clamp(Math.floor(limit), 1, REGION_TABLE.length));
    this.uniforms = this.createUniforms();
    this.coverage = this.measureCoverage();
    this.root.name = 'cell-planet-biogeography';
    world.scene.add(this.root);
  }

  /** 0 on the meridian and in the districts, 1 where a region may be. */
  protection(unit: Readonly<Point3>): number {
    const { radius, scale } = this;
    const from = CLEAR.from * scale;
    let free = smoothBetween(from, CLEAR.meridian * scale, Math.abs(unit.x) * radius);
    for (const district of this.world.locations.locations) {
      const beyond = arcBetween(unit, district.normal, radius) - district.radius;
      free = Math.min(free, smoothBetween(from, CLEAR.district * scale, beyond));
    }
    return free;
  }

  surface(unit: Readonly<Point3>, altitude = 0): Vector3 {
    return this.world.terrain.surfacePoint(unit, altitude);
  }

  /** Arc lengths along the region's `right` and `forward`, m. */
  coordinates(region: BioRegion, direction: Readonly<Point3>): { u: number; v: number } {
    const { u, v } = districtCoordinates(region, this.radius, direction, { u: 0, v: 0, distance: 0 });
    return { u, v };
  }

  weight(region: BioRegion, unit: Readonly<Point3>): number {
    return footprint(region, unit, this.radius);
  }

  regionAt(point: Readonly<Point3>): { region: BioRegion; weight: number } | null {
    return this.strongestAt(direction.subVectors(point, this.center).normalize());
  }

  shaderUniforms() {
    return this.uniforms;
  }

  /** The hook of the detailed planet's ground. The regions have no pigment yet, so it leaves the colour as it is. */
  shaderDeclarations(): string {
    return 'vec3 bioGeoTint(vec3 colour, vec3 point) { return colour; }';
  }

  shaderFragment(): string {
    return 'diffuseColor.rgb = bioGeoTint(diffuseColor.rgb, membranePoint);';
  }

  update(dt: number): void {
    if (!this.world.clock.isRunning || !isPositive(dt)) return;
    this.time += dt;
    this.uniforms.bioGeoTime.value = this.time;
  }

  state() {
    const { locations, organellePlan = [] } = this.world;
    return {
      time: this.time,
      regions: this.regions.map(({ id, name, kind, normal, position, radius, color, aspect, phase, corridor }) => ({
        id,
        name,
        kind,
        normal: toTriple(normal),
        position: toTriple(position),
        radius,
        color: hexColour(color),
        aspect: [...aspect],
        phase,
        corridor: { width: corridor.width, points: corridor.points.map(toTriple) },
      })),
      coverage: { ...this.coverage },
      details: { meshes: 0, triangles: 0, maxHeight: 0.34, physicsBodies: 0, colliders: 0 },
      protected: {
        legacyMeridianWidth: 2 * CLEAR.from,
        existingDistricts: locations.locations.length,
        organellePlans: organellePlan.length,
      },
      radius: this.radius,
    };
  }

  dispose(): void {
    this.root.removeFromParent();
  }

  private strongestAt(unit: Vector3): { region: BioRegion; weight: number } | null {
    const free = this.protection(unit);
    if (free <= 0) return null;
    let strongest: BioRegion | undefined;
    let most = FAINTEST;
    for (const region of this.regions) {
      const weight = this.weight(region, unit) * free;
      if (weight <= most) continue;
      most = weight;
      strongest = region;
    }
    return strongest ? { region: strongest, weight: most } : null;
  }

  private createRegions(count: number): BioRegion[] {
    const { ctx, locations } = this.world;
    const random = lcgRandom(ctx.seed + PHASE_SALT);
    return placeRegions(count, ctx.seed, locations.locations, (unit) => this.protection(unit)).map((normal, index) => {
      const row = REGION_TABLE[index]!;
      const kindIndex = index % BIO_REGION_KINDS.length;
      const kind = BIO_REGION_KINDS[kindIndex]!;
      const frame = basisAbout(normal, Math.abs(normal.z) > 0.94 ? UP : FORWARD);
      const point = (u = 0, v = 0, altitude = 0) => this.surface(directionAt(frame, u, v, this.radius), altitude);
      return {
        ...row,
        ...frame,
        id: `bio-${kind}-${String(index + 1).padStart(2, '0')}`,
        kind,
        kindIndex,
        position: point(),
        radius: row.radius * this.scale,
        aspect: [...REGION_ASPECTS[kind]],
        phase: 2 * Math.PI * random(),
        corridor: { width: CORRIDOR.width, points: [point(-CORRIDOR.reach), point(), point(CORRIDOR.reach)] },
        point,
      };
    });
  }

  /** The lists have a fixed length, so that one program serves any number of regions. */
  private createUniforms() {
    const slots = <T>(fill: (region?: BioRegion) => T) => ({
      value: listOf(REGION_TABLE.length, (index) => fill(this.regions[index])),
    });
    const capOf = (cap?: District) => (cap ? new Vector4(...cap.normal, cap.radius) : new Vector4(0, 1, 0, 0));
    return {
      bioGeoCaps: slots(capOf),
      bioGeoStyles: slots((region) =>
        region ? new Vector4(region.kindIndex, region.phase, ...region.aspect) : new Vector4(0, 0, 1, 1),
      ),
      bioGeoColors: slots((region) => new Color(region?.color ?? 0)),
      bioGeoProtected: { value: this.world.locations.locations.slice(0, 6).map(capOf) },
      bioGeoCount: { value: this.regions.length },
      bioGeoRadius: { value: this.radius },
      bioGeoTime: { value: 0 },
      bioGeoCenter: { value: this.center },
    };
  }

  private measureCoverage() {
    const { samples, threshold } = COVERAGE;
    const east = { all: 0, fresh: 0 };
    const west = { all: 0, fresh: 0 };
    let existing = 0;
    let combined = 0;
    for (let index = 0; index < samples; index++) {
      const unit = fibonacciDirection(index, samples, 0, direction);
      const isNew = (this.strongestAt(unit)?.weight ?? 0) > threshold;
      const isOld = this.world.locations.locations.some(
        ({ normal, radius }) => arcBetween(unit, normal, this.radius) < radius,
      );
      const side = unit.x > 0 ? east : west;
      side.all++;
      if (isNew) side.fresh++;
      if (isOld) existing++;
      if (isNew || isOld) combined++;
    }
    return {
      samples,
      newRegionsFraction: (east.fresh + west.fresh) / samples,
      existingFraction: existing / samples,
      combinedFraction: combined / samples,
      eastNewFraction: east.fresh / east.all,
      westNewFraction: west.fresh / west.all,
      threshold,
      method: 'equal-area Fibonacci, protected shaped tint footprint',
    };
  }
}
