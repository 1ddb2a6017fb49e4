import { Color, Quaternion, Vector3 } from 'three';
import type { OriginalWorldSnapshot } from '../../../engine/contracts/original-world';
import {
  type ChartCoordinates,
  type ChartFrame,
  createGroundSampler,
  createWaterFeatures,
  type GroundSampler,
  OriginalWorldChart,
  type WaterFeatures,
} from '../../../engine/library';
import { clamp, lerp, smoothRamp } from '../../../math/scalars';
import type { Point3, PointXZ, Quadruple, Triple } from '../../../math/vectors';
import { sphereWaterReading, type WaterReading } from '../../planet-trajectory';
import { GlobeSurface } from './globe-surface';
import { buildGroundGeometry, type GroundGeometry } from './ground-geometry';
import { SPAWN_SITE, sourceSiteRecords } from './source-sites';
import { createSite, type SiteRecord, type SurfaceSite } from './surface-site';
import { buildWaterMask, type CoverageShader, coverageShader, isMaskedWater, type WaterMask } from './water-mask';

interface SourceSurfaceInput {
  snapshot: OriginalWorldSnapshot | undefined;
  radius?: number;
  center?: Point3;
  /** Width of the seam in which the map sinks to the sea floor, m. */
  buffer?: number;
}

interface GlobeWater extends WaterReading {
  /** On the water's surface, above or below the point that was asked for. */
  point: Vector3;
  normal: Vector3;
  /** The open sea is a "river" too. */
  kind: 'dry' | 'river' | 'clay' | 'silt' | 'oil';
}

type Pool = OriginalWorldSnapshot['puddles'][number];

const WIDE = { id: 'wide' } as const;
const SEA_FLOOR = new Color(0x516c6a);
/** A pool's surface lies so far over its level, m. */
export const POOL_LIFT = 0.03;

const unit = new Vector3();
const radial = new Vector3();
const place = { x: 0, z: 0 };

/** The captured wide map on a sphere: its heights, colours, water and sites, and open sea all round it. */
export class SourceGlobeSurface extends GlobeSurface {
  readonly originalWorld: OriginalWorldSnapshot;
  readonly chart: OriginalWorldChart;
  readonly sourceShoreline: WaterFeatures;
  readonly sourceGroundMaterials: GroundSampler;
  /** Of the captured heights, m. */
  readonly sourceMin: number;
  readonly sourceMax: number;
  /** Of the sea floor beyond the seam, m. */
  readonly exteriorHeight = -18;
  readonly colliderPolicy = { prewarm: false, half: 42, maxIdle: 12, pillarCacheLimit: 256 } as const;
  readonly sourceSpawn: Readonly<Point3 & { yaw: number }>;
  readonly spawnSite: SurfaceSite;
  sourceWaterMask: WaterMask | undefined;

  constructor({ snapshot, radius = 520, center = new Vector3(), buffer = 120 }: SourceSurfaceInput) {
    if (snapshot?.source.world !== WIDE.id || !snapshot.terrain?.sampleHeight) {
      throw new Error('The globe requires a final original wide-world snapshot');
    }
    const { source, terrain, spawn } = snapshot;
    const minHeight = Math.min(terrain.minHeight - 32, -50);
    super({ radius, center, seed: source.seed, minHeight, maxHeight: terrain.maxHeight + 95 });
    if (spawn?.position?.length !== 3) throw new Error('Original source spawn is missing');
    this.originalWorld = snapshot;
    this.chart = new OriginalWorldChart({ radius, center, width: source.width, depth: source.depth, buffer });
    this.sourceShoreline = createWaterFeatures(WIDE, source.seed);
    this.sourceGroundMaterials = createGroundSampler(WIDE, source.seed, this.sourceShoreline);
    this.sourceMin = terrain.minHeight;
    this.sourceMax = terrain.maxHeight;
    const [x, y, z] = spawn.position;
    this.sourceSpawn = { x, y, z, yaw: spawn.yaw ?? 0 };
    for (const record of sourceSiteRecords(snapshot, this.sourceSpawn)) this.addSourceSite(record);
    this.spawnSite = this.site(SPAWN_SITE);
  }

  override site(id: string): SurfaceSite {
    return super.site(id === 'town-main' ? SPAWN_SITE : id);
  }

  addSourceSite(record: SiteRecord): SurfaceSite {
    const site = createSite(record, this.chart, (x, z) => this.heightAt(x, z));
    this.sites.push(site);
    return site;
  }

  sourceCoordinates(direction: Point3): ChartCoordinates {
    return this.chart.coordinates(direction);
  }

  /** The captured height at a flat place, continued into the seam; no edit counts. */
  sourceHeight({ x, z }: PointXZ): number {
    const { chart, exteriorHeight } = this;
    const outside = chart.outside(x, z);
    if (outside > 0 && outside >= chart.buffer) return exteriorHeight;
    const height = this.originalWorld.terrain.sampleHeight(x, z);
    return outside === 0 ? height : lerp(height, exteriorHeight, smoothRamp(outside / chart.buffer));
  }

  /** The height at a flat place as it is now. */
  heightAt(x: number, z: number): number {
    if (this.revision > 0) this.chart.direction(x, z, unit);
    return this.applyTerrainEdits(this.sourceHeight({ x, z }), unit);
  }

  rawHeight(direction: Vector3): number {
    const height = this.chart.locate(direction, place) ? this.sourceHeight(place) : this.exteriorHeight;
    return this.applyTerrainEdits(height, direction);
  }

  /** Where a captured flat pose stands on the globe: as high over the sea, and turned alike against its own up. */
  originalFrame(pose: { readonly position: Readonly<Triple>; readonly quaternion?: Readonly<Quadruple> }): ChartFrame {
    const [x, y, z] = pose.position;
    const frame = this.chart.frame(x, z, y);
    if (!pose.quaternion) return frame;
    const turn = frame.quaternion.multiply(new Quaternion(...pose.quaternion));
    frame.right.set(1, 0, 0).applyQuaternion(turn);
    frame.up.set(0, 1, 0).applyQuaternion(turn);
    frame.forward.set(0, 0, 1).applyQuaternion(turn);
    return frame;
  }

  color(direction: Point3, height: number, out = new Color()): Color {
    return this.locate(direction) ? this.colorAt(place.x, place.z, height, out) : out.copy(SEA_FLOOR);
  }

  /** The same for a flat place: the captured face's colour, or that of fresh soil where the ground was dug. */
  colorAt(x: number, z: number, height: number, out: Color): Color {
    const { chart } = this;
    const { terrain } = this.originalWorld;
    const outside = chart.outside(x, z);
    if (outside > 0 && outside >= chart.buffer) return out.copy(SEA_FLOOR);
    if (!terrain.sampleColor) throw new Error('The original terrain palette is missing');
    const inX = clamp(x, -chart.width / 2, chart.width / 2);
    const inZ = clamp(z, -chart.depth / 2, chart.depth / 2);
    const disturbed = this.sourceHeight({ x, z }) - height;
    if (disturbed > 1e-4) {
      const slope = 1 - terrain.normalAt(inX, inZ)[1];
      const road = terrain.sampleGround(inX, inZ).kind === 'road';
      out.fromArray(this.sourceGroundMaterials.sample(inX, inZ, height, slope, { road, disturbed }).color);
    } else {
      out.fromArray(terrain.sampleColor(inX, inZ));
    }
    return outside > 0 ? out.lerp(SEA_FLOOR, smoothRamp(outside / chart.buffer)) : out;
  }

  geometry(): GroundGeometry {
    return buildGroundGeometry(this, this.originalWorld.source);
  }

  ensureWaterMask(): WaterMask {
    this.sourceWaterMask ??= buildWaterMask(this.chart, this.sourceShoreline, (x, z) => this.sourceHeight({ x, z }));
    return this.sourceWaterMask;
  }

  waterCoverage(point: Point3): boolean {
    const mask = this.ensureWaterMask();
    if (!this.locate(point) || this.chart.outside(place.x, place.z) >= this.chart.buffer) return true;
    return isMaskedWater(mask, place.x, place.z);
  }

  waterCoverageShader(): CoverageShader {
    return coverageShader(this.ensureWaterMask(), this.chart);
  }

  waterAt(point: Point3): GlobeWater {
    const { radius, center } = this;
    const normal = this.upAt(point);
    const pool = this.poolAt(normal);
    const level = levelOf(pool);
    const covered = this.isCovered(normal, pool);
    const reading = sphereWaterReading(point, {
      radius,
      center,
      bedHeight: covered ? this.h(normal) : 0,
      level,
      covered,
    });
    const kind: GlobeWater['kind'] = reading.liquid ? (pool?.kind ?? 'river') : 'dry';
    return Object.assign(reading, { point: center.clone().addScaledVector(normal, radius + level), normal, kind });
  }

  /** Of `waterAt`, all that whoever drives needs to know in every step; m. */
  waterDepthAt(point: Point3): number {
    const pool = this.poolAt(this.upAt(point, radial));
    return this.isCovered(radial, pool) ? Math.max(0, levelOf(pool) - this.h(radial)) : 0;
  }

  override state() {
    const { source, sourceCounts } = this.originalWorld;
    return {
      ...super.state(),
      kind: 'source-wide-globe',
      source: { ...source },
      chart: this.chart.state(),
      sourceCounts,
    };
  }

  dispose(): void {
    this.sourceWaterMask?.texture.dispose();
  }

  private poolAt(normal: Vector3): Pool | undefined {
    return this.locate(normal) ? this.originalWorld.puddles.find(holdsPlace) : undefined;
  }

  private isCovered(normal: Vector3, pool: Pool | undefined): boolean {
    return (pool !== undefined || this.waterCoverage(normal)) && !this.waterExclusionAt?.(normal);
  }

  /** Writes the flat place into `place`; false at the antipode. */
  private locate(point: Point3): boolean {
    return this.chart.locate(this.directionOf(point, unit), place);
  }
}

function levelOf(pool: Pool | undefined): number {
  return pool ? pool.level + POOL_LIFT : 0;
}

function holdsPlace({ x, z, rx, rz }: Pool): boolean {
  return ((place.x - x) / rx) ** 2 + ((place.z - z) / rz) ** 2 <= 1;
}
