/*
 * Keeps one creature's health, clocks, meshes and footing, while its behaviour decides what it
 * does. Each update() advances the clocks, lets the behaviour step if the wave is active, and then
 * poses the rig from the outcome. The behaviour answers through the actor's transition(), emit()
 * and release(), so phase and clock change in one place. Hits take a separate path: hit() only
 * queues them, and flushImpacts() has suffer() apply them, which may stagger or kill.
 */
import { type Group, type Mesh, Vector3 } from 'three';
import { segmentWithinRadius } from '../../../../math/segments';
import { type Point3, toTriple } from '../../../../math/vectors';
import { type AttackPose, type CellCreatureRig, createCellCreature } from '../../../cell-creatures';
import {
  HitMeshes,
  type Impact,
  ImpactQueue,
  impactDamage,
  poseOfPhase,
  TIMINGS,
  warningProgress,
} from '../../../cell-encounters';
import type { HitDetails, ShotTarget, TargetContact } from '../shot-target';
import type { EventFields } from '../world-event';
import type { Behaviour } from './behaviour';
import type { CellPlanetEnemies } from './cell-planet-enemies';
import { Driller } from './driller';
import { GroundFit, measureSupportGap } from './ground-fit';
import { Macrophage } from './macrophage';
import { BIO_ACTOR_SPECS, type BioActorKind, type BioActorPhase, type BioActorSpec, hubPropId } from './specs';
import { SphereWalker } from './sphere-walker';
import { WarningRing } from './warning-ring';
import type { ActorStart, EncounterWave, Pore } from './waves';

interface QueuedImpact extends Impact {
  readonly position: Vector3;
  readonly part?: string;
  readonly mesh?: string;
}

/** s after its wave has woken. */
const FIRST_COOLDOWN = 1.5;
/** In the weak point's own units. */
const WEAK_MARGIN = 0.025;
const MOST_PIECES = 16;

/**
 * Scratch for pose(), shared by all actors: it has to be used up before the next actor is posed.
 */
const attackPose: AttackPose = { prepare: 0, attack: 0, hit: 0, recover: 0, time: 0, phase: 'staged' };
/**
 * Holds a result only until the next use, so state() turns it into a triple at once.
 */
const local = new Vector3();

/** One hostile creature of a wave: its health, clocks and meshes. What it does is its behaviour's business. */
export class PlanetBioActor implements ShotTarget {
  readonly id: string;
  readonly kind: BioActorKind;
  readonly index: number;
  readonly pore: Pore | null;
  readonly spec: BioActorSpec;
  readonly rig: CellCreatureRig;
  readonly g: Group;
  readonly pos: Vector3;
  readonly radius: number;
  readonly contactRadius: number;
  readonly maxHp: number;
  readonly walker: SphereWalker;
  readonly warning: WarningRing;
  /** A driller may begin under the glass of its own hub, and has to get out. */
  readonly probeIgnores: ReadonlySet<string>;
  alive = true;
  hp: number;
  /** m above the ground. */
  altitude: number;
  phase: BioActorPhase = 'staged';
  /** s: in this phase, stepped in all, left of a flinch, and until it may attack. */
  phaseTime = 0;
  clock = 0;
  hurt = 0;
  cooldown = 0;
  attacks = 0;
  captures = 0;
  private readonly behaviour: Behaviour;
  private readonly faceAnchor: Mesh;
  private readonly hitMeshes: HitMeshes;
  private readonly fit: GroundFit;
  private readonly impacts = new ImpactQueue<QueuedImpact>(this, (impact) => this.suffer(impact));

  constructor(
    readonly manager: CellPlanetEnemies,
    readonly wave: EncounterWave,
    { kind, id, normal, index, pore }: ActorStart,
  ) {
    const { terrain, radius, options } = manager;
    const spec = BIO_ACTOR_SPECS[kind];
    const rig = createCellCreature(kind);
    this.id = id;
    this.kind = kind;
    this.index = index;
    this.pore = pore ?? null;
    this.spec = spec;
    this.hp = this.maxHp = spec.hp;
    this.radius = this.contactRadius = spec.radius;
    this.altitude = spec.altitude;
    this.rig = rig;
    this.g = rig.root;
    this.g.name = id;
    this.g.scale.setScalar(spec.scale);
    // The root's own vector, not a copy: moving the root also moves the sphere that
    // segmentContact() tests.
    this.pos = this.g.position;
    options.scene.add(this.g);
    this.faceAnchor = 'face' in rig ? rig.face : rig.nose;
    this.hitMeshes = new HitMeshes(rig);
    this.fit = new GroundFit(terrain, rig, spec.clearance, spec.stance);
    this.warning = new WarningRing(options.scene, terrain, spec.ring);
    this.walker = new SphereWalker(terrain, radius, normal, wave.frame.forward, (from, to) =>
      manager.canTraverse(from, to, this),
    );
    this.probeIgnores = new Set(pore ? [id, hubPropId(wave.id)] : [id]);
    // The pore, not the kind, picks the behaviour: an actor started without one acts as a
    // macrophage.
    this.behaviour = pore ? new Driller(this, pore) : new Macrophage(this);
    // Comes last because it needs the rig, the fit, the walker and the altitude set above.
    this.pose();
  }

  get attackNormal(): Vector3 | null {
    return this.behaviour.attackNormal;
  }

  get attackTarget(): Vector3 | null {
    return this.behaviour.attackTarget;
  }

  activate(): void {
    this.cooldown = FIRST_COOLDOWN;
    this.behaviour.activate();
  }

  /** One sub-step of its manager. */
  update(dt: number): void {
    if (!this.alive) return;
    this.clock += dt;
    this.phaseTime += dt;
    this.hurt = Math.max(0, this.hurt - dt);
    // Before the wave wakes, the phase clock runs and the creature is still posed, but the
    // cooldown stands still and the behaviour does not act.
    if (this.wave.active) {
      this.cooldown -= dt;
      this.behaviour.step(dt);
    }
    // Read after the behaviour's step, which may just have marked a target. Since transition()
    // hides the ring, this shows it again within the same update.
    const { attackNormal } = this;
    if (this.phase === 'warning' && attackNormal)
      this.warning.show(attackNormal, warningProgress(this, this.spec.warningTime));
    this.pose();
  }

  transition(phase: BioActorPhase): void {
    this.phase = phase;
    // Time beyond a phase's end is dropped, not carried over. With steps of 0.25 s, a phase that
    // must exceed 0.6 s ends at 0.75 s, and the next one starts from 0.
    this.phaseTime = 0;
    this.warning.hide();
  }

  emit(type: string, extra?: EventFields): void {
    this.manager.emit(type, this, extra);
  }

  /** Lets the tank go, if it holds it. */
  release(reason: string): void {
    // Deleting reports whether there was a hold, so each way out of a phase may call this freely:
    // without a hold there is no refresh and no event. The entry goes first, so that the refresh
    // no longer finds this actor.
    if (!this.manager.capturedActors.delete(this.id)) return;
    this.manager.refreshCapture({ releasedId: this.id, reason });
    this.emit('released', { reason });
  }

  aimPoint(): Vector3 {
    return this.rig.weakPoint.getWorldPosition(new Vector3());
  }

  segmentContact(from: Vector3, to: Vector3, ignore?: ReadonlySet<unknown> | null): TargetContact | null {
    // A caller may exclude the actor either by object or by id.
    if (!this.alive || ignore?.has(this) || ignore?.has(this.id)) return null;
    // A cheap test before the meshes are searched. It loses no hit as long as the spec's radius
    // encloses the whole creature in every pose.
    if (!segmentWithinRadius(from, to, this.pos, this.contactRadius)) return null;
    const hit = this.hitMeshes.firstHit(from, to, ignore ?? undefined);
    if (!hit) return null;
    const { point, fraction, weak, mesh, instanceId } = hit;
    return { point, fraction, weak, part: mesh.name || 'tissue', mesh: mesh.name || mesh.geometry.type, instanceId };
  }

  /** The damage counts at its manager's next update. */
  hit(damage: number, point?: Readonly<Point3> | null, contact?: HitDetails | null): boolean {
    if (!this.impacts.accepts(damage)) return false;
    // A verdict from the contact wins, even when it is false; the point is tested only if the
    // contact has none. With neither, the hit is not weak, although its position then falls back
    // to the weak point.
    const weak = contact?.weak ?? (!!point && this.isInWeakPoint(point));
    // Copied because the impact waits in the queue, while the caller may go on changing its
    // vector.
    const position = point ? new Vector3().copy(point) : this.aimPoint();
    const mesh = typeof contact?.mesh === 'object' ? contact.mesh.name : contact?.mesh;
    this.impacts.push({ damage, position, weak, part: contact?.part, mesh });
    return true;
  }

  flushImpacts(): void {
    // One new pose covers all the hits applied. An actor killed by them is already hidden and
    // needs none.
    if (this.impacts.flush() && this.alive) this.pose();
  }

  intent() {
    const { phase, phaseTime, cooldown, behaviour, spec, attackTarget } = this;
    return {
      phase,
      phaseTime,
      cooldown,
      warningProgress: warningProgress(this, spec.warningTime),
      timeToImpact: behaviour.timeToImpact(),
      suppressed: false,
      suppressedRemaining: 0,
      threatensPlayer: behaviour.threatensPlayer(),
      recovering: phase === 'stagger' || phase === 'recover',
      vulnerable: false,
      attackType: spec.attackType,
      intentTarget: attackTarget && toTriple(attackTarget),
    };
  }

  state({ support = false } = {}) {
    const { id, kind, alive, hp, maxHp, altitude, attacks, captures, walker } = this;
    const { terrain } = this.manager;
    // Every vector goes out as a triple, so a reader cannot move the creature through it. Without
    // `support`, spreading `false` adds no key at all.
    return {
      id,
      waveId: this.wave.id,
      poreId: this.pore?.id ?? null,
      kind,
      alive,
      hp,
      maxHp,
      position: toTriple(this.pos),
      normal: toTriple(walker.n),
      surfaceNormal: toTriple(terrain.normalAt(walker.n)),
      forward: toTriple(walker.forward),
      aimPoint: toTriple(this.aimPoint()),
      faceOrigin: toTriple(this.aimPoint()),
      facePoint: toTriple(this.faceAnchor.getWorldPosition(local)),
      altitude,
      attacks,
      captures,
      queuedHits: this.impacts.length,
      warning: this.warning.mesh.visible,
      culled: !this.g.visible,
      supportSamples: this.fit.samples,
      ...this.intent(),
      ...(support && { support: measureSupportGap(this.rig.supportMeshes, terrain) }),
    };
  }

  dispose(): void {
    // Comes first, so that the manager does not keep the tank held by an actor that is gone.
    this.release('disposed');
    this.rig.dispose();
    this.warning.dispose();
  }

  private pose(): void {
    this.rig.pose(poseOfPhase(this, this.spec.warningTime, TIMINGS.macrophageRecovery, attackPose));
    this.fit.stand(this.walker.n, this.walker.forward, this.altitude);
  }

  private isInWeakPoint(point: Readonly<Point3>): boolean {
    const { weakPoint } = this.rig;
    // Three.js leaves the bounding sphere null until it is asked for, so the first test computes
    // it.
    if (!weakPoint.geometry.boundingSphere) weakPoint.geometry.computeBoundingSphere();
    // The distance is negative inside the sphere, so all of the inside counts. Measuring in local
    // units makes the margin grow with the rig: a root scale of 3 alone turns 0.025 into 0.075 m.
    // The copy keeps worldToLocal() from changing the caller's point.
    return weakPoint.geometry.boundingSphere!.distanceToPoint(weakPoint.worldToLocal(local.copy(point))) <= WEAK_MARGIN;
  }

  private suffer(impact: QueuedImpact): void {
    const { weak, part, mesh } = impact;
    // Kept from before any transition: it weighs the damage, and the interruption reports the
    // phase that was broken off.
    const { phase } = this;
    // Capped at the health left: a blow of 50 against 30 hp takes and reports 30, and hp ends at
    // exactly 0.
    const damage = Math.min(this.hp, impactDamage(impact, phase));
    this.hp -= damage;
    this.hurt = TIMINGS.hurt;
    this.emit('hit', { damage, hp: this.hp, weak, part, mesh });
    if (this.hp <= 0) this.die(impact.position);
    else if (this.behaviour.isInterruptedBy(impact)) {
      this.release('weak-point');
      // Set before the stagger begins and counted down during it, so a long one also delays the
      // next attack after the flinch.
      this.cooldown = this.behaviour.staggerCooldown;
      this.transition('stagger');
      this.emit('interrupted', { phase, reason: weak ? 'weak-point' : 'heavy-hit' });
    }
  }

  private die(point: Vector3): void {
    // Takes the phase now, because the killed event must name the one it died in, not 'dead'.
    const { manager, phase } = this;
    this.release('destroyed');
    this.alive = false;
    // Gets the group while it is still shown; hiding it first would hand over an invisible
    // creature.
    manager.options.fracture?.(this.g, { owner: this.id, origin: point, maxPieces: MOST_PIECES });
    this.g.visible = false;
    // Also hides the warning ring, which update() would no longer touch, as it returns at once for
    // the dead.
    this.transition('dead');
    // Raised before the callback, so that a listener finds this kill already counted.
    manager.killed++;
    manager.options.kill?.(this);
    this.emit('killed', { reward: this.spec.reward, position: toTriple(point), phase });
  }
}
