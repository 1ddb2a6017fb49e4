import { Body, type World } from 'cannon-es';
import { emptyList } from '../../../math/lists';
import type { BodyRegions, RegionAnchor } from '../../contracts/physics-host';

/** Every sixth call acts: about ten times a second. */
const STRIDE = 6;
/** A huge body must not stay in the world everywhere. */
const WIDEST = 180; // m
const OWN_HYSTERESIS = 15; // m
/** Bodies may have come, gone or moved since: no circle is known to be complete. */
const UNSEARCHED = Number.NEGATIVE_INFINITY;

/** Keeps static bodies in the world only while something that moves is near them. */
export class PhysicsRegions implements BodyRegions {
  radius: number; // m
  /** Extra distance before a body is taken out again, m. */
  readonly hysteresis: number;
  readonly registry = new Set<Body>();
  readonly anchors: RegionAnchor[] = [];
  enabled = false;
  ticks = 0;
  /** On a flat map the distance is measured from above; on a round one through space. */
  private readonly fromAbove: boolean;
  private readonly traffic: RegionAnchor[] = [];
  /** Where `ensure` searched last, and how much farther it may reach before it meets a further body, m. */
  private readonly searched = { x: 0, y: 0, z: 0, radius: 0, spare: UNSEARCHED };

  constructor(
    readonly world: World,
    { radius = 140, hysteresis = 35, fromAbove = true } = {},
  ) {
    this.radius = radius;
    this.hysteresis = hysteresis;
    this.fromAbove = fromAbove;
  }

  register(body: Body): Body {
    if (body.type === Body.STATIC && body.mass === 0) this.registry.add(body);
    this.searched.spare = UNSEARCHED;
    return body;
  }

  /** The body stays where it is from now on; its owner manages it. */
  remove(body: Body): void {
    this.registry.delete(body);
  }

  near(body: Body, point: RegionAnchor, distance: number): boolean {
    return this.between(body.position, point) < distance + Math.min(body.boundingRadius || 0, WIDEST);
  }

  activate(body: Body): void {
    if (body.world === this.world) return;
    this.world.addBody(body);
    body.aabbNeedsUpdate = true;
  }

  /** For queries that must see the static bodies round a point. The cameras ask several times in every frame. */
  ensure(point: RegionAnchor, radius = 55): void {
    const { searched } = this;
    if (!this.enabled || this.between(searched, point) + radius - searched.radius < searched.spare) return;
    let spare = Number.POSITIVE_INFINITY;
    for (const body of this.registry) {
      if (body.world === this.world || body.shapes.length === 0) continue;
      const away = this.between(body.position, point) - Math.min(body.boundingRadius || 0, WIDEST) - radius;
      if (away < 0) this.activate(body);
      else spare = Math.min(spare, away);
    }
    Object.assign(searched, { x: point.x, y: point.y ?? 0, z: point.z, radius, spare });
  }

  update(points: readonly RegionAnchor[] = [], { radius = this.radius, force = false } = {}): void {
    if (!this.enabled) return;
    this.radius = radius;
    if (!force && this.ticks++ % STRIDE !== 0) return;
    this.searched.spare = UNSEARCHED;
    this.gatherAnchors(points);
    if (this.anchors.length === 0) return;
    for (const body of this.registry) {
      const present = body.world === this.world;
      if (body.shapes.length > 0 && this.isWanted(body, present)) this.activate(body);
      else if (present) this.world.removeBody(body);
    }
  }

  enable(points: readonly RegionAnchor[], options: { radius?: number } = {}): void {
    this.enabled = true;
    this.update(points, { ...options, force: true });
  }

  state() {
    let active = 0;
    let activeShapes = 0;
    let totalShapes = 0;
    for (const body of this.registry) {
      totalShapes += body.shapes.length;
      if (body.world !== this.world) continue;
      active++;
      activeShapes += body.shapes.length;
    }
    return {
      enabled: this.enabled,
      radius: this.radius,
      registered: this.registry.size,
      active,
      activeShapes,
      totalShapes,
    };
  }

  private between(from: RegionAnchor, to: RegionAnchor): number {
    const dx = from.x - to.x;
    const dz = from.z - to.z;
    const dy = this.fromAbove ? 0 : (from.y ?? 0) - (to.y ?? 0);
    return Math.sqrt(dx * dx + dy * dy + dz * dz);
  }

  /** Trees and props look only at the tank, the rounds and the traffic; everything else at whatever is awake. */
  private gatherAnchors(points: readonly RegionAnchor[]): void {
    const { anchors, traffic } = this;
    emptyList(anchors);
    emptyList(traffic);
    for (const point of points) {
      anchors.push(point);
      traffic.push(point);
    }
    for (const body of this.world.bodies) {
      if (body.mass <= 0 || body.sleepState === Body.SLEEPING) continue;
      anchors.push(body.position);
      if (body.gameEntity?.kind === 'traffic') traffic.push(body.position);
    }
  }

  /** `near` for all anchors at once: it would be called fifty thousand times. */
  private isWanted(body: Body, present: boolean): boolean {
    const { position, boundingRadius, regionRadius: own } = body;
    const hasOwn = own !== undefined && Number.isFinite(own);
    const reach =
      (hasOwn ? own : this.radius) +
      (present ? (hasOwn ? OWN_HYSTERESIS : this.hysteresis) : 0) +
      Math.min(boundingRadius || 0, WIDEST);
    const { x, y, z } = position;
    const anchors = hasOwn ? this.traffic : this.anchors;
    for (let index = 0; index < anchors.length; index++) {
      const anchor = anchors[index]!;
      const dx = x - anchor.x;
      const dz = z - anchor.z;
      const dy = this.fromAbove ? 0 : y - (anchor.y ?? 0);
      if (dx * dx + dy * dy + dz * dz < reach * reach) return true;
    }
    return false;
  }
}
