/*
 * Turns a height per direction into the solid ground of a spherical world, for physics, rounds and
 * drawing. The constructor settles the detail first, because the locations, the topography and the
 * collider policy depend on it, and then picks one source of heights or none. Heights for slopes,
 * distances, contacts, meshes and patches come through `h`, so what is drawn and what is hit
 * agree. Queries share scratch vectors at module level, while vectors they hand out are new or the
 * caller's own `out`.
 */
import { type BufferGeometry, type Color, Vector3 } from 'three';
import type { SurfaceFrame } from '../../../engine/contracts/spherical-surface';
import type { Point3 } from '../../../math/vectors';
import { buildPlanetLocations, type PlanetLocations } from '../geography/locations';
import type { RiverSample } from '../geography/river';
import {
  type ColliderPolicy,
  DEFAULT_PLANET_SEED,
  isLightweightDetail,
  LIGHTWEIGHT_COLLIDER_POLICY,
  type PlanetDetail,
  SMALL_PLANET_RADIUS,
} from '../geography/settings';
import { type HeightRecord, type PlanetTopography, planetTopography } from '../geography/topography';
import { emptyBasis, ORIGIN, surfaceFrame, tangentBasis } from './frames';
import type { GroundContact, PlanetGround } from './planet-ground';
import { type CapOptions, capGeometry, planetGeometry, type SphereSegments } from './planet-mesh';
import { type PatchSize, TerrainPatch } from './terrain-patch';

interface TerrainOptions {
  radius?: number;
  center?: Readonly<Point3>;
  seed?: number;
  locations?: PlanetLocations | null;
  detail?: PlanetDetail | null;
  /** A world's own ground in place of the lightweight topography. Neither source is asked during construction. */
  heightSource?: HeightRecord['height'] | null;
  /**
   * Takes effect only along with a height source; without one the topography paints itself.
   */
  colorSource?: HeightRecord['color'] | null;
  /** Of the height source, m. */
  heightBounds?: { min: number; max: number };
}

/** How far to each side the ground's slope is felt, m. */
const SLOPE_REACH = 0.35;
/** A segment is tried at least this often; a narrower rise between two tries is missed, m. */
const MARCH = 3;
/**
 * Each halves the stretch that holds the touch: 3 m shrink to about 3 nanometres.
 */
const BISECTIONS = 30;

/**
 * One scratch vector for each level of nesting: `touches` fills `tried`, `signedDistance` fills
 * `local` from it, and `h` fills `unit` in turn. Sharing one between two levels would overwrite a
 * point still in use.
 */
const unit = new Vector3();
const local = new Vector3();
const aside = new Vector3();
const tried = new Vector3();
const basis = emptyBasis();

/** The solid ground of a spherical world: a height over a base sphere for every direction. */
export class PlanetTerrain implements PlanetGround {
  readonly radius: number;
  readonly center: Vector3;
  readonly seed: number;
  readonly detail: PlanetDetail;
  readonly compact: boolean;
  readonly colliderPolicy: ColliderPolicy | null;
  readonly locations: PlanetLocations;
  /** Only a compact planet without a height source has it. */
  readonly topography: PlanetTopography | null;
  /**
   * Set only together with `topography`, so callers must allow for its absence.
   */
  readonly riverSample?: (direction: Readonly<Point3>) => RiverSample;
  /** The topography or the world's own sources; with neither, the planet is a smooth ball. */
  private readonly heights: HeightRecord | null;

  constructor(options: TerrainOptions) {
    const { radius = 1000, center = ORIGIN, seed = DEFAULT_PLANET_SEED, locations, heightSource } = options;
    this.radius = radius;
    this.center = new Vector3().copy(center);
    this.seed = seed;
    // An explicit detail wins over that of the locations; with neither, the radius decides, so the
    // default of 1000 m gives a detailed planet.
    this.compact = isLightweightDetail(radius, options.detail ?? locations?.detail);
    this.detail = this.compact ? 'lightweight' : 'detailed';
    // A planet of 180 m or less gets no policy even when compact; a lightweight one of 220 m does.
    this.colliderPolicy = this.compact && radius > SMALL_PLANET_RADIUS ? LIGHTWEIGHT_COLLIDER_POLICY : null;
    this.locations = locations ?? buildPlanetLocations({ radius, seed, detail: this.detail });
    const topography = this.compact && !heightSource ? planetTopography(radius, seed, this.locations) : null;
    this.topography = topography;
    if (topography) this.riverSample = (direction) => topography.riverSample(direction);
    this.heights = heightSource ? hostHeights(heightSource, options) : topography;
  }

  /**
   * Accepts any length, since only the direction counts. The test is negated so that NaN, like a
   * zero vector, gives 0 instead of reaching the height source. That source is handed the shared
   * `unit` and must not keep it.
   */
  h({ x, y, z }: Readonly<Point3>): number {
    const length = Math.sqrt(x * x + y * y + z * z);
    if (!this.heights || !(length >= 1e-12)) return 0;
    return this.heights.height(unit.set(x / length, y / length, z / length));
  }

  height(direction: Readonly<Point3>): number {
    return this.h(direction);
  }

  upAt(point: Readonly<Point3>, out = new Vector3()): Vector3 {
    return out.subVectors(point, this.center).normalize();
  }

  surfacePoint(direction: Readonly<Point3>, offset = 0, out = new Vector3()): Vector3 {
    out.copy(direction).normalize();
    return out.multiplyScalar(this.radius + this.h(out) + offset).add(this.center);
  }

  /**
   * Takes a direction or a world point: anything longer than 2 counts as a point and is made
   * relative to the centre. `out` may be `point` itself, because the basis keeps its own copy of
   * the unit normal while `out` is tilted against the slope.
   */
  normalAt(point: Readonly<Point3>, out = new Vector3()): Vector3 {
    if (out.copy(point).lengthSq() > 4) out.sub(this.center);
    const { normal, right, forward } = tangentBasis(out.normalize(), basis);
    // High ground is wider than the base sphere, so the same rise is a gentler slope.
    const perMetre = this.radius / (this.radius + this.h(normal)) / (2 * SLOPE_REACH);
    out.addScaledVector(right, -this.rise(normal, right) * perMetre);
    return out.addScaledVector(forward, -this.rise(normal, forward) * perMetre).normalize();
  }

  frameAt(point: Readonly<Point3>, forward?: Readonly<Point3>): SurfaceFrame {
    return surfaceFrame(this.normalAt(point), forward);
  }

  /**
   * Measured along the radius through the point, not square to a slope; negative below the ground
   * raised by `offset`.
   */
  signedDistance(point: Readonly<Point3>, offset = 0): number {
    return local.subVectors(point, this.center).length() - this.radius - this.h(local) - offset;
  }

  /** The first touch of a sphere of radius `clearance` that moves from a to b. */
  segmentContact(a: Readonly<Point3>, b: Readonly<Point3>, clearance = 0.14): GroundContact | null {
    if (this.touches(a, b, 0, clearance)) return this.contactAt(a, b, 0);
    const length = tried.subVectors(b, a).length();
    if (length < 1e-12) return null;
    // Rounding up keeps tries within 3 m of each other: 10 m gives 4 steps of 2.5 m.
    const steps = Math.ceil(length / MARCH);
    for (let step = 1; step <= steps; step++) {
      let inside = step / steps;
      if (!this.touches(a, b, inside, clearance)) continue;
      let outside = (step - 1) / steps;
      // `outside` never touches and `inside` always does, so the result returned is a touching
      // one.
      for (let pass = 0; pass < BISECTIONS; pass++) {
        const middle = (outside + inside) / 2;
        if (this.touches(a, b, middle, clearance)) inside = middle;
        else outside = middle;
      }
      return this.contactAt(a, b, inside);
    }
    return null;
  }

  geometry(segments: SphereSegments = {}): BufferGeometry {
    return planetGeometry(this, this.heights, segments);
  }

  createPatchGeometry(options: CapOptions = {}): BufferGeometry {
    return capGeometry(this, this.heights, options);
  }

  /**
   * The patch solves all its nodes at once, 57 × 57 at the default size, and nothing is cached
   * here.
   */
  samplePatch(direction: Readonly<Point3>, size?: PatchSize): TerrainPatch {
    return new TerrainPatch(this, direction, size);
  }

  state() {
    const { radius, detail, colliderPolicy, heights } = this;
    return {
      radius,
      detail,
      colliderPolicy,
      procedural: heights !== null,
      minHeight: heights?.minHeight ?? 0,
      maxHeight: heights?.maxHeight ?? 0,
      protectedLakes: this.locations.lakes.map(({ id }) => id),
    };
  }

  /** From one side of a direction to the other, m. */
  private rise(direction: Vector3, towards: Vector3): number {
    // Metres become an angle, which is also the length to add along a unit tangent to a unit
    // direction.
    const angle = SLOPE_REACH / this.radius;
    const ahead = this.h(aside.copy(direction).addScaledVector(towards, angle));
    return ahead - this.h(aside.copy(direction).addScaledVector(towards, -angle));
  }

  private touches(a: Readonly<Point3>, b: Readonly<Point3>, fraction: number, clearance: number): boolean {
    return this.signedDistance(tried.lerpVectors(a, b, fraction), clearance) <= 0;
  }

  private contactAt(a: Readonly<Point3>, b: Readonly<Point3>, fraction: number): GroundContact {
    const point = new Vector3().lerpVectors(a, b, fraction);
    const up = this.upAt(point);
    // Read before `normalAt` overwrites `up` with the tilted normal.
    const height = this.h(up);
    return { fraction, point, normal: this.normalAt(up, up), height };
  }
}

export function createPlanetTerrain(options: TerrainOptions = {}): PlanetTerrain {
  return new PlanetTerrain(options);
}

/**
 * The bounds are taken on trust, not measured. Both functions are called as methods of this new
 * record, so one that needs its own `this` must come bound.
 */
function hostHeights(height: HeightRecord['height'], { colorSource, heightBounds }: TerrainOptions): HeightRecord {
  const { min = -40, max = 80 } = heightBounds ?? {};
  return { height, color: colorSource ?? plainColour, minHeight: min, maxHeight: max };
}

function plainColour(_direction: Vector3, height: number, out: Color): Color {
  return out.set(height < 0 ? 0xa7a77c : 0x81985f);
}
