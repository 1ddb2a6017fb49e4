import { Body, type World } from 'cannon-es';
import { emptyList } from '../../../math/lists';
import type { BodyRegions, RegionAnchor } from '../../contracts/physics-host';

/** Every sixth call acts: about ten times a second. */
const STRIDE = 6;
/** A huge body must not stay in the world everywhere. */
const WIDEST = 180; // m
const OWN_HYSTERESIS = 15; // m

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
    return body;
  }

  /** The body stays where it is from now on; its owner manages it. */
  remove(body: Body): void {
    this.registry.delete(body);
  }

  near(body: Body, point: RegionAnchor, distance: number): boolean {
    const { position } = body;
    const dx = position.x - point.x;
    const dz = position.z - point.z;
    const dy = this.fromAbove ? 0 : position.y - (point.y ?? 0);
    const reach = distance + Math.min(body.boundingRadius || 0, WIDEST);
    return dx * dx + dy * dy + dz * dz < reach * reach;
  }

  activate(body: Body): void {
    if (body.world === this.world) return;
    this.world.addBody(body);
    body.aabbNeedsUpdate = true;
  }

  /** For queries that must see the static bodies round a point. */
  ensure(point: RegionAnchor, radius = 55): void {
    if (!this.enabled) return;
    for (const body of this.registry) {
      if (body.world !== this.world && body.shapes.length > 0 && this.near(body, point, radius)) this.activate(body);
    }
  }

  update(points: readonly RegionAnchor[] = [], { radius = this.radius, force = false } = {}): void {
    if (!this.enabled) return;
    this.radius = radius;
    if (!force && this.ticks++ % STRIDE !== 0) return;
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
