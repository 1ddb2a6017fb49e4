import { type Mesh, Vector3 } from 'three';
import type { SurfaceFrame } from '../../../../engine/contracts/spherical-surface';
import { segmentWithinRadius } from '../../../../math/segments';
import { type Point3, toTriple } from '../../../../math/vectors';
import { type Impact, ImpactQueue } from '../../../cell-encounters';
import { type PulledKind, surfaceFrame } from '../../../planet-trajectory';
import { directionAt, levelHeading } from '../../surface/arcs';
import type { ColliderDescriptor } from '../../surface/colliders/collider-descriptor';
import { meshContact } from '../../surface/mesh-contact';
import type { HitDetails, ShotTarget, TargetContact } from '../../surface/shot-target';
import type { EventFields } from '../../surface/world-event';
import { convexDescriptor } from '../convex';
import type { CellPlanetPumps } from './cell-planet-pumps';
import { emptyPumpPhase, PUMP_TUNING, type PumpPhaseName, pumpPhase } from './pump-cycle';
import { addPumpPull } from './pump-field';
import { PumpLook } from './pump-look';
import { STREAM_FORWARD } from './stream-circle';

export interface PumpPlacement {
  readonly id?: string;
  readonly name?: string;
  /** On the ground. */
  readonly position: Readonly<Point3>;
  readonly forward?: Readonly<Point3>;
  /** s by which its breath runs ahead of the clock. */
  readonly offset?: number;
}

interface PumpImpact extends Impact {
  readonly point: Vector3;
  /** On the world's clock. */
  readonly time: number;
}

const VALVE_HP = 180;
/** s */
export const PUMP_STAGGER = 4.5;
const FLASH = 0.45;
/** m from the middle, and above the ground. */
const RIM = { segments: 8, radii: [6, 8.5], heights: [-0.22, 0.85] };

/** A pore that breathes in, swells, and throws out whatever stands in it. Only its valve can be hurt. */
export class MembranePump implements ShotTarget {
  readonly id: string;
  readonly name: string;
  readonly kind = 'membrane-pump';
  readonly hitLabel = this.kind;
  readonly maxHp = VALVE_HP;
  readonly radius = 15;
  readonly offset: number;
  readonly pos: Vector3;
  readonly center: Readonly<Point3>;
  /** Radial; the frame's up is that of the slope. */
  readonly normal: Vector3;
  readonly frame: SurfaceFrame;
  readonly descriptors: readonly ColliderDescriptor[];
  readonly look: PumpLook;
  alive = true;
  hp = VALVE_HP;
  /** The cycle whose ejection is charged. */
  boostCycle: number | null = null;
  bursts = 0;
  /** When it last threw something, on the physics clock; s. */
  thrownAt = Number.NEGATIVE_INFINITY;
  flash = 0;
  private lastPhase: PumpPhaseName;
  private lastBurstCycle = Number.NEGATIVE_INFINITY;
  private readonly breath = emptyPumpPhase();
  private readonly impacts = new ImpactQueue<PumpImpact>(this, (impact) => this.applyImpact(impact));
  private readonly hitMeshes: readonly Mesh[];

  constructor(
    private readonly manager: CellPlanetPumps,
    placement: PumpPlacement,
    readonly index: number,
  ) {
    const { terrain } = manager;
    this.id = placement.id ?? `membrane-pump-${index}`;
    this.name = placement.name ?? 'ДЫХАТЕЛЬНАЯ ПОРА';
    this.offset = placement.offset ?? index * PUMP_STAGGER;
    this.center = terrain.center;
    this.pos = new Vector3().copy(placement.position);
    this.normal = terrain.upAt(this.pos);
    const heading = levelHeading(placement.forward ?? STREAM_FORWARD, this.normal);
    this.frame = surfaceFrame(terrain.normalAt(this.normal), heading);

    const rim = Array.from({ length: RIM.segments }, (_, segment) =>
      convexDescriptor(this.rimCorners(segment), `${this.id}-rim-${segment}`, this.id),
    );
    this.descriptors = rim.map(({ descriptor }) => descriptor);
    this.look = new PumpLook(manager.root, this, rim);
    this.hitMeshes = [this.look.valve, ...this.look.hardMeshes];
    this.lastPhase = pumpPhase(manager.time, this.offset).phase;
    this.pose(manager.time);
  }

  /** The place u m along `right` and v m along `forward`, so high above the ground. */
  point(u: number, v: number, height = 0): Vector3 {
    const { terrain } = this.manager;
    return terrain.surfacePoint(directionAt({ ...this.frame, normal: this.normal }, u, v, terrain.radius), height);
  }

  aimPoint(): Vector3 {
    return new Vector3().setFromMatrixPosition(this.look.valve.matrixWorld);
  }

  segmentContact(from: Vector3, to: Vector3): TargetContact | null {
    if (!this.alive || !segmentWithinRadius(from, to, this.pos, this.radius)) return null;
    const contact = meshContact(this.hitMeshes, from, to, this.id);
    if (typeof contact?.mesh !== 'object') return null;
    const { name } = contact.mesh;
    return { ...contact, weak: contact.mesh === this.look.valve, part: name, mesh: name };
  }

  /** What comes without a contact, as a splash does, reaches the valve. */
  hit(damage: number, point?: Readonly<Point3> | null, contact?: HitDetails | null): boolean {
    if (!this.manager.canAct() || !this.impacts.accepts(damage)) return false;
    const place = point ? new Vector3().copy(point) : this.aimPoint();
    this.impacts.push({ damage, point: place, weak: contact?.weak ?? true, time: this.manager.world.clock.time });
    return true;
  }

  flushImpacts(): void {
    this.impacts.flush();
  }

  /** Adds its pull to `sum`, m/s². */
  sample(position: Readonly<Point3>, velocity: Readonly<Point3>, time: number, kind: PulledKind, sum: Vector3) {
    if (!this.alive) return sum;
    const before = sum.lengthSq();
    addPumpPull(this, position, velocity, time, kind, sum);
    if (this.lastPhase === 'eject' && kind !== 'projectile' && sum.lengthSq() !== before) this.thrownAt = time;
    return sum;
  }

  update(dt: number, time: number): void {
    this.flushImpacts();
    if (!this.alive) return;
    this.flash = Math.max(0, this.flash - dt);
    const { phase, cycle, timeToEject } = pumpPhase(time, this.offset, this.breath);
    if (phase !== this.lastPhase) {
      this.lastPhase = phase;
      this.emit('pump-phase', { phase, cycle, timeToEject });
    }
    if (phase === 'eject' && this.lastBurstCycle !== cycle) {
      this.lastBurstCycle = cycle;
      this.bursts++;
      const direction = toTriple(this.frame.forward);
      this.emit('pump-burst', { cycle, boosted: this.boostCycle === cycle, direction, position: toTriple(this.pos) });
    }
    this.pose(time);
  }

  pose(time: number): void {
    const breath = pumpPhase(time, this.offset, this.breath);
    this.look.root.visible = this.alive && this.manager.isInSight(this);
    this.look.pose(breath, this.boostCycle === breath.cycle, this.flash);
  }

  state() {
    const { id, name, kind, alive, hp, maxHp, radius, boostCycle, bursts } = this;
    const breath = pumpPhase(this.manager.time, this.offset);
    const boosted = boostCycle === breath.cycle;
    return {
      ...{ id, name, kind, alive, hp, maxHp, radius, boostCycle, boosted, bursts },
      position: toTriple(this.pos),
      normal: toTriple(this.normal),
      up: toTriple(this.frame.up),
      forward: toTriple(this.frame.forward),
      aimPoint: toTriple(this.aimPoint()),
      fieldRadius: PUMP_TUNING.radius,
      fieldHeight: PUMP_TUNING.height,
      jetLength: PUMP_TUNING.jetLength,
      visible: this.look.root.visible,
      boostAvailable: boosted && breath.phase !== 'rest',
      queuedHits: this.impacts.length,
      ...breath,
    };
  }

  dispose(): void {
    this.look.dispose();
  }

  private rimCorners(segment: number): Vector3[] {
    return [segment, segment + 1].flatMap((edge) => {
      const angle = (2 * Math.PI * edge) / RIM.segments;
      return RIM.radii.flatMap((radius) =>
        RIM.heights.map((height) => this.point(radius * Math.cos(angle), radius * Math.sin(angle), height)),
      );
    });
  }

  private applyImpact({ damage, point, weak, time }: PumpImpact): void {
    if (!weak) {
      this.emit('pump-rim-hit', { damage: 0, part: 'fixed-rim' });
      return;
    }
    const taken = Math.min(this.hp, damage);
    const { phase, cycle, timeToEject } = pumpPhase(time, this.offset);
    this.hp -= taken;
    this.flash = FLASH;
    if (this.hp > 0 && phase === 'inhale' && this.boostCycle !== cycle) {
      this.boostCycle = cycle;
      this.emit('pump-valve-charged', { cycle, multiplier: PUMP_TUNING.boost, timeToEject });
    }
    this.emit('pump-valve-hit', { damage: taken, hp: this.hp, phase, position: toTriple(point) });
    if (this.hp === 0) this.disable(point);
  }

  private disable(origin: Vector3): void {
    this.alive = false;
    for (const descriptor of this.descriptors) descriptor.enabled = false;
    this.look.root.visible = true;
    this.manager.world.effects?.fracture(this.look.flesh, { owner: this.id, origin });
    this.look.root.visible = false;
    this.emit('pump-disabled', { position: toTriple(this.pos) });
  }

  private emit(type: string, fields: EventFields): void {
    this.manager.emit(type, this, fields);
  }
}
