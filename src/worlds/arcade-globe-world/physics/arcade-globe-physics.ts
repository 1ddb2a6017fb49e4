import { AABB, type Body, type RaycastResult, Vec3 } from 'cannon-es';
import { Quaternion } from 'three';
import type { BeamRig, BodyKit, HingeLink } from '../../../engine/contracts/physics-host';
import { isCameraObstacle, RayCaster, type RayFilter, withBodyKit } from '../../../engine/library';
import { UP } from '../../../math/axes';
import { copyPoint, type Point3, type Rotation } from '../../../math/vectors';
import { PlanetPhysics, type PlanetPhysicsOptions, radialGravity } from '../../planet-trajectory';
import type { GlobeContact } from '../battle/combat-callbacks';
import type { GlobeSurface } from '../ground/globe-surface';
import { bodiesWithin } from './body-search';
import { GlobePhysicsRegions } from './globe-physics-regions';
import { GroundHinges } from './ground-hinges';
import { SOURCE_RADIUS } from './source-region-index';
import { followTerrainEdit, type TerrainChange } from './terrain-change';

interface GlobePhysicsOptions extends Omit<PlanetPhysicsOptions, 'terrain' | 'radius' | 'center'> {
  surface: GlobeSurface;
}

const start = new Vec3();
const end = new Vec3();
const rayBox = new AABB();
const rayEnds = [start, end];

/**
 * The planet's physics with all that structures, vehicles and debris expect of the flat map's: its ground follows the
 * surface's edits, only the static bodies near something that moves take part, and what lies still falls asleep.
 */
export class ArcadeGlobePhysics extends withBodyKit(PlanetPhysics<GlobeContact>) implements BodyKit {
  readonly surface: GlobeSurface;
  readonly regions = new GlobePhysicsRegions(this.world);
  /** Set once static bodies are streamed. */
  sourceRegions: { radius: number } | undefined;
  lastTerrainChange: TerrainChange | undefined;
  private readonly hinges: GroundHinges;
  private readonly caster = new RayCaster();
  private readonly found: Body[] = [];

  constructor({ surface, ...options }: GlobePhysicsOptions) {
    if (!(surface?.radius > 0)) throw new Error('ArcadeGlobePhysics requires a positive-radius Surface');
    if (!surface.samplePatch) {
      throw new Error('ArcadeGlobePhysics requires Surface.samplePatch for real terrain contacts');
    }
    super({ ...options, terrain: surface });
    this.surface = surface;
    this.hinges = new GroundHinges(this.world, this.links, surface);
    this.world.addEventListener('postStep', this.ageLinks);
  }

  get terrainAnchors(): ReadonlySet<Body> {
    return this.hinges.anchors;
  }

  override step(dt: number, controls?: Parameters<PlanetPhysics['step']>[1]): void {
    if (!Number.isFinite(dt) || dt <= 0) return;
    const { world, elapsed, sourceRegions } = this;
    if (sourceRegions) this.regions.sourceIndex?.update(this, sourceRegions.radius, dt);
    super.step(dt, controls);
    this.cleanTerrainAnchors();
    if (this.elapsed === elapsed) return;
    for (const body of world.bodies) if (body.mass > 0 && body.allowSleep) body.sleepTick(world.time);
  }

  /** From now on a static body is in the world only within `radius` metres of something that moves. */
  enableSourceRegions({ radius = SOURCE_RADIUS } = {}): ReturnType<GlobePhysicsRegions['state']> {
    if (!Number.isFinite(radius) || radius <= 0) throw new Error('Source physics region radius must be positive');
    this.sourceRegions = { radius };
    this.terrainColliders.sourceRubbleContacts = true;
    this.regions.follow(this, radius);
    return this.regions.state();
  }

  /** After an edit of the surface that reaches `radius` metres from a direction. */
  terrainChanged(normal: Point3, radius: number): TerrainChange {
    const { surface, terrainColliders, world } = this;
    this.lastTerrainChange = followTerrainEdit(surface, terrainColliders.patches, world.bodies, normal, radius);
    return this.lastTerrainChange;
  }

  gravityAt<Out extends Point3>(point: Point3, out: Out): Out {
    return radialGravity(point, this.mu, this.center, out);
  }

  override isTerrainBody(body: Body | null | undefined): boolean {
    return super.isTerrainBody(body) || (!!body && this.hinges.anchors.has(body));
  }

  /** Those that are out of the world too. The list is reused. */
  bodiesWithin(box: AABB): readonly Body[] {
    return bodiesWithin(box, this.regions, this.found);
  }

  /** Hands every hit to the callback, in one reused record; the callback must not cast a ray itself. */
  raycastSourceAll(
    from: Point3,
    to: Point3,
    options: RayFilter = {},
    callback?: (hit: RaycastResult) => void,
  ): boolean {
    copyPoint(from, start);
    copyPoint(to, end);
    const candidates = this.bodiesWithin(rayBox.setFromPoints(rayEnds));
    return this.caster.cast(candidates, start, end, options, 'all', undefined, callback);
  }

  /** The share 0..1 of a segment that a camera may use before it meets an obstacle. */
  cameraFraction(from: Point3, to: Point3, margin = 0.85): number {
    const length = copyPoint(from, start).distanceTo(copyPoint(to, end));
    if (length < 0.01) return 1;
    let free = length;
    this.raycastSourceAll(from, to, { skipBackfaces: true }, ({ body, distance }) => {
      if (body && body !== this.tank && isCameraObstacle(body)) free = Math.min(free, Math.max(0, distance - margin));
    });
    return free / length;
  }

  /** How something stands on the slope under a point, turned by `yaw`; a rotation is taken as it is. */
  orientation(point: Point3, yaw: number | Rotation = 0): Quaternion {
    if (typeof yaw !== 'number') return new Quaternion(yaw.x, yaw.y, yaw.z, yaw.w);
    return this.surface.frameAt(point).quaternion.multiply(new Quaternion().setFromAxisAngle(UP, yaw));
  }

  override ramp(
    point: Point3,
    yaw?: number | Rotation,
    size?: Parameters<BodyKit['ramp']>[2],
  ): ReturnType<BodyKit['ramp']> {
    return super.ramp(point, this.orientation(point, yaw), size);
  }

  override beamRig(point: Point3, yaw?: number | Rotation): BeamRig {
    return { ...super.beamRig(point, this.orientation(point, yaw)), base: this.surface.signedDistance(point) };
  }

  override temporaryHinge(body: Body, points: readonly Point3[]): HingeLink | undefined {
    return this.hinges.hinge(body, points);
  }

  cleanTerrainAnchors(): void {
    this.hinges.clean();
  }

  override remove(body: Body | undefined): void {
    super.remove(body);
    this.cleanTerrainAnchors();
  }

  override dispose(): void {
    this.links.clear();
    this.cleanTerrainAnchors();
    this.kinetics.clear();
    this.boulders.clear();
    this.regions.registry.clear();
    this.world.removeEventListener('postStep', this.ageLinks);
    super.dispose();
  }

  private readonly ageLinks = (): void => this.links.update(this.fixedDt);
}
