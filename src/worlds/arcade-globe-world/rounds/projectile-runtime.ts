/*
 * Owns the list of rounds in flight and takes each from spawn to retirement. The physics flies
 * ordinary rounds and calls back here for contacts, while steel rounds follow their rigid body.
 * After each physics step `nativeUpdate` sorts the shots into fuse, steel or free flight and ends
 * those that are done. `globeStrikes` and `globeGun` work on this same object, and `retire` is the
 * common way out for a shot. `update` only touches models and trails.
 */
import type { Body } from 'cannon-es';
import { type PerspectiveCamera, Vector3 } from 'three';
import { type RoundSpec, roundSpec } from '../../../catalogues/round-spec';
import type { ShotOwner } from '../../../engine/contracts/battle-context';
import type { SceneRenderer } from '../../../engine/contracts/engine-host';
import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import {
  AIR_BURST_RADIUS,
  burnFuse,
  burstSteelRound,
  chargesAmong,
  chargesOf,
  clusterBomblets,
  clusterShouldOpen,
  FirePatches,
  fireFuse,
  isSteelRoundLost,
  LOWEST_OPENING,
  launchSteelRound,
  leaveTrail,
  MOST_ROUND_FIRES,
  poseModel,
  ROUND_LIFETIME,
  resolveStrike,
  roundLimits,
  type StrikeWorld,
  snapshotBefore,
  type Trigger,
  takeOut,
  tankMeshContact,
} from '../../../engine/library';
import { emptyList, pushBounded } from '../../../math/lists';
import { isFinitePoint, type Triple, toTriple } from '../../../math/vectors';
import { type GroundHit, type PierceDecision, type RoundRecord, surfaceFrame } from '../../planet-trajectory';
import type { ContactOptions, GlobeContact, ShotSpec } from '../battle/combat-callbacks';
import type { GlobeCombatRuntime } from '../battle/combat-runtime';
import type { GlobeHost, GlobeWeapons } from '../world/collaborators';
import { airBurst } from './air-burst';
import { globeGun } from './globe-gun';
import { describeShot, type GlobeShot, type RoundEvent, type ShotEnd } from './globe-shot';
import { globeStrikes } from './globe-strikes';
import { PearPreviewAdapter } from './pear-preview';
import { type WarmUpReport, warmUp } from './warm-up';

interface RoundContactOptions extends ContactOptions {
  owner?: ShotOwner;
  /** Of the blast, m. */
  radius?: number;
}

/**
 * The longest that the two logs may grow.
 */
const KEPT = { events: 64, history: 32 };
/** A cluster round rolls so fast, rad/s. */
const CLUSTER_ROLL = 2.8;
/**
 * One shared answer for every round that goes on, so it must not be altered.
 */
const FLIES_ON: PierceDecision = { pierce: true };
/**
 * For steel rounds: bodies count, the ground does not.
 */
const ABOVE_GROUND: ContactOptions = { terrain: false, kinetic: true };

const previous = new Vector3();
const up = new Vector3();
/** The physics tests the ground by itself. */
const tested: RoundContactOptions = { terrain: false };

/** Every round of the globe, from its launch to its explosion. They fly, strike and burst inside the physics step. */
export class GlobeProjectileRuntime implements GlobeWeapons {
  readonly shots: GlobeShot[] = [];
  readonly events: RoundEvent[] = [];
  readonly history: { id: string; ammo: string; status: ShotEnd; position: Triple; age: number }[] = [];
  readonly fires: FirePatches;
  /** Charges, and steel bodies, that may fly at one time. */
  readonly maxShots: number;
  /**
   * Compared with the number of kinetic bodies in the physics, apart from the budget of charges.
   */
  readonly pearLimit: number;
  pearBursts = 0;
  /** The camera flies with it; of a cluster, with the central charge. */
  lastPlayerShot: GlobeShot | null = null;

  private readonly strikes: StrikeWorld<GlobeShot>;
  private readonly trigger: Trigger;
  /**
   * The physics hands back only its flight record; this finds the shot for it. Weak keys let an
   * entry go together with its record.
   */
  private readonly shotOf = new WeakMap<object, GlobeShot>();
  private sequence = 0;
  private clusterSequence = 0;
  private warmupPromise: Promise<WarmUpReport> | undefined;
  /**
   * Set once. From then on `fire` and `spawnProjectile` turn everything away.
   */
  private disposed = false;

  constructor(
    private readonly host: GlobeHost,
    private readonly combat: GlobeCombatRuntime,
  ) {
    const { ctx, physics, drawer } = host;
    const limits = roundLimits(ctx.touchMode);
    this.maxShots = limits.charges;
    this.pearLimit = limits.bodies;
    this.fires = new FirePatches(combat.fire, MOST_ROUND_FIRES);
    this.strikes = globeStrikes(host, combat, this);
    this.trigger = globeGun(host, combat, this);
    combat.weapons = this;
    // The callbacks are arrow fields, set before the constructor body runs. Each is one lasting
    // reference that `dispose` can compare and unhook.
    physics.projectileContact = this.projectileContact;
    physics.onProjectileContact = this.resolveContact;
    physics.world.addEventListener('postStep', this.afterPhysics);
    drawer.movers.addEach((visit) => {
      // Embedded rounds are left out, as they no longer fly by themselves.
      for (const { m, v, embedded } of this.shots) if (!embedded) visit(m, v);
    });
  }

  warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<WarmUpReport> {
    // Later calls share the first promise and their arguments are ignored. Starting inside `then`
    // turns a synchronous throw into a rejection, which is kept as well.
    this.warmupPromise ??= Promise.resolve().then(() => warmUp(this.host, renderer, camera));
    return this.warmupPromise;
  }

  budget(): number {
    return chargesAmong(this.shots);
  }

  fire(heavy = false): boolean {
    const { ctx, status } = this.host;
    return !this.disposed && status.active && !ctx.paused() && this.trigger.pull(heavy);
  }

  spawnProjectile(spec: ShotSpec): GlobeShot | null {
    const { ctx, scene, physics, player } = this.host;
    const { position, velocity, owner = 'e', boost = 1, ignoreEntity } = spec;
    // An id is looked up with the player's model and power, a ready specification is taken as it
    // stands, and none at all means `ap`.
    const ammo = typeof spec.ammo === 'string' ? this.roundOf(spec.ammo) : (spec.ammo ?? roundSpec('ap'));
    // Refusals come before anything is numbered or added to the scene, so a null leaves no trace.
    if (this.disposed || this.budget() + chargesOf(ammo) > this.maxShots) return null;
    if (ammo.kinetic && physics.kinetics.size >= this.pearLimit) return null;
    if (!isFinitePoint(position) || !isFinitePoint(velocity)) throw new Error('Invalid globe projectile launch');

    const id = `arcade-globe-shot:${++this.sequence}`;
    // A steel round gets a plain record that never joins `physics.projectiles`; its body supplies
    // position and velocity. All others are launched and flown by the physics.
    const round = ammo.kinetic
      ? { id, p: new Vector3().copy(position), v: new Vector3().copy(velocity), alive: true, status: 'flight', age: 0 }
      : physics.launch(position, velocity, { id, radius: spec.contactRadius });
    const skin = spec.skin ?? (owner === 'p' ? ctx.roundSkin : 'factory');
    // `initial` is a clone, because `v` goes on changing in flight and the launch velocity would
    // be lost.
    const shot: GlobeShot = {
      id,
      round,
      p: round.p,
      v: round.v,
      initial: round.v.clone(),
      m: spec.mesh ?? ctx.supplies.roundModels.buildRoundModel(ammo.id, skin),
      owner,
      ammo,
      dmg: spec.damage ?? ammo.damage,
      R: spec.radius ?? ammo.radius,
      t: 0,
      tr: 0,
      created: physics.elapsed,
      boost,
      ignoreEntity,
      burns: spec.burns,
    };
    shot.m.castShadow = false;
    scene.add(shot.m);
    if (ammo.kinetic) launchSteelRound({ physics, player }, this.combat.domino, shot, ammo);
    else poseModel(shot);
    // Without this entry the contact callbacks would not know the round and would answer null.
    this.shotOf.set(round, shot);
    this.shots.push(shot);
    return shot;
  }

  /** With the air burst of the player's big rounds. */
  contact(from: Vector3, to: Vector3, options: RoundContactOptions): GlobeContact | null {
    // The ordinary contact is found first, since an air burst counts only if it comes earlier.
    const met = this.combat.contact(from, to, options);
    const burstsInAir = options.owner === 'p' && (options.radius ?? 0) >= AIR_BURST_RADIUS;
    return burstsInAir ? airBurst(this.combat, from, to, met, options.ignoreEntity) : met;
  }

  previewPhysics(launch: ShotLaunch): PearPreviewAdapter | null {
    return launch.round.kinetic ? new PearPreviewAdapter(this.host, this.combat.contact, launch) : null;
  }

  /** Models and trails, after the physics step. */
  update(dt: number): void {
    const { projectileFX, fireAndDust } = this.combat;
    for (const shot of this.shots) {
      if (shot.embedded) continue;
      if (shot.body) this.host.physics.sync(shot.m, shot.body);
      else poseModel(shot);
      if (leaveTrail(fireAndDust.effects, shot, dt)) projectileFX.trail(shot);
    }
  }

  event(record: RoundEvent): void {
    // The present time is put first, so a record that brings its own `time` keeps it.
    const event = { time: this.host.physics.elapsed, ...record };
    pushBounded(this.events, event, KEPT.events);
    this.host.event(event);
  }

  retire(shot: GlobeShot, status: ShotEnd): void {
    const { physics } = this.host;
    // A shot that is already out ends the call here, so retiring twice writes no second history
    // entry.
    if (!takeOut(this.shots, shot, physics)) return;
    const { id, ammo, round, p, t: age } = shot;
    round.alive = false;
    round.status = status;
    const flown = physics.projectiles.findIndex((flying) => flying.id === id);
    // Steel rounds are not in this list. Without the guard an index of -1 would remove the last
    // projectile, which belongs to another shot.
    if (flown >= 0) physics.projectiles.splice(flown, 1);
    pushBounded(this.history, { id, ammo: ammo.id, status, position: toTriple(p), age }, KEPT.history);
  }

  /**
   * The lists are copied or rebuilt, so a reader may keep them while the rounds fly on.
   */
  state() {
    return {
      budget: this.budget(),
      max: this.maxShots,
      pearLimit: this.pearLimit,
      pearBursts: this.pearBursts,
      shots: this.shots.map(describeShot),
      fires: this.fires.list.map(({ p, remaining, damageScale }) => ({
        position: toTriple(p),
        remaining,
        damageScale,
      })),
      events: [...this.events],
      history: [...this.history],
    };
  }

  dispose(): void {
    if (this.disposed) return;
    this.disposed = true;
    const { physics } = this.host;
    physics.world.removeEventListener('postStep', this.afterPhysics);
    // `retire` shortens `shots`, so the loop runs over a copy; otherwise every second shot would
    // be skipped.
    for (const shot of [...this.shots]) this.retire(shot, 'disposed');
    emptyList(this.fires.list);
    // The hooks are cleared only if they are still this object's own; a successor may have put its
    // callbacks there.
    if (physics.projectileContact === this.projectileContact) physics.projectileContact = undefined;
    if (physics.onProjectileContact === this.resolveContact) physics.onProjectileContact = undefined;
  }

  private roundOf(id: string): RoundSpec {
    const { ctx, player } = this.host;
    return roundSpec(id, ctx.model, player.power, ctx.skin);
  }

  private readonly projectileContact = (from: Vector3, to: Vector3, round: RoundRecord): GlobeContact | null => {
    const { player } = this.host;
    const shot = this.shotOf.get(round);
    if (!shot) return null;
    const { owner, ignoreEntity } = shot;
    // `tested` is one object reused for all rounds. Each field must be written on every call, even
    // with undefined, or the previous round's exceptions would apply to this one.
    tested.owner = owner;
    tested.radius = shot.R;
    tested.skipParts = shot.pierced;
    tested.piercedTanks = shot.hitEntities;
    tested.ignoreEntity = ignoreEntity;
    const target = this.contact(from, to, tested);
    // An enemy round can strike the player unless it was told to ignore him or has him among its
    // hit entities.
    const mayHitPlayer = owner !== 'p' && ignoreEntity !== player && !shot.hitEntities?.has(player);
    const hull = mayHitPlayer ? tankMeshContact(player, from, to) : undefined;
    // The nearer contact wins: a hull at 0.3 beats a target at 0.5. With no target, 2 lets any
    // hull through.
    return hull && hull.fraction < (target?.fraction ?? 2) ? { ...hull, hit: 'pl' } : target;
  };

  private readonly resolveContact = (round: RoundRecord, contact: GlobeContact | GroundHit): PierceDecision | null => {
    const shot = this.shotOf.get(round);
    return shot && resolveStrike(this.strikes, shot, contact) ? FLIES_ON : null;
  };

  private readonly afterPhysics = (): void => this.nativeUpdate(this.host.physics.fixedDt);

  /** After each step of the rigid bodies: fuses burn, steel strikes, clusters open, and spent rounds go. */
  nativeUpdate(dt: number): void {
    const { elapsed } = this.host.physics;
    // A copy: rounds end, and clusters open, on the way.
    for (const shot of [...this.shots]) {
      // Age comes from the physics clock rather than from added steps, so it gathers no rounding
      // error.
      shot.t = elapsed - shot.created;
      // An embedded round is handled by its fuse alone, even if it has a body.
      if (shot.embedded) this.stepFuse(shot, shot.embedded, dt);
      else if (shot.body) this.stepSteel(shot, shot.body);
      else this.stepFlight(shot);
    }
    // Fires come last, so one lit by a shot in this step is already advanced by the same `dt`.
    this.fires.update(dt);
  }

  private stepFuse(shot: GlobeShot, embedded: NonNullable<GlobeShot['embedded']>, dt: number): void {
    if (!burnFuse(shot, embedded, dt)) return;
    // The target's state must be taken before the blast changes it; `resolved` then gets it once
    // the damage is done.
    const before = snapshotBefore(this.strikes, shot, embedded.target);
    fireFuse(this.strikes, shot, embedded);
    if (before) this.host.ctx.hitReport.resolved(before);
  }

  private stepSteel(shot: GlobeShot, body: Body): void {
    const { ctx, surface } = this.host;
    // The old position has to be saved before the body's is copied in; the stretch between them is
    // searched for aircraft.
    previous.copy(shot.p);
    shot.p.copy(body.position);
    shot.v.copy(body.velocity);
    shot.round.age = shot.t;
    // Planes have no body that a steel round could touch.
    const met = !shot.detonation && shot.owner === 'p' ? this.combat.contact(previous, shot.p, ABOVE_GROUND) : null;
    // Other entities found on the way are ignored here.
    if (met?.entity?.air) {
      shot.detonation = met.point;
      shot.aircraftHit = met.entity;
    }
    // A detonation may have been set before this step or just above; either way the round bursts
    // at that point and the test for lost rounds is skipped.
    if (shot.detonation) {
      const before = snapshotBefore(this.strikes, shot, shot.aircraftHit);
      burstSteelRound(this.strikes, shot, shot.detonation);
      if (before) ctx.hitReport.resolved(before);
    } else if (isSteelRoundLost(shot, body, surface.signedDistance(shot.p))) this.retire(shot, 'physical-expired');
  }

  private stepFlight(shot: GlobeShot): void {
    const { surface } = this.host;
    const { ammo, openAt, p, v, t } = shot;
    // The order matters. A cluster that has struck may no longer be alive, and the next branch
    // would retire it as a plain impact without opening it.
    if (openAt) this.openCluster(shot, openAt, 'contact');
    else if (!shot.round.alive) this.retire(shot, 'impact');
    else if (ammo.cluster && clusterShouldOpen(t, surface.upAt(p, up).dot(v), surface.signedDistance(p))) {
      this.openCluster(shot, p, 'air');
    } else if (t > ROUND_LIFETIME) this.retire(shot, 'expired');
  }

  /** Puts the charges in the place of a cluster round; the round has held their room in the budget. */
  private openCluster(shot: GlobeShot, point: Vector3, reason: 'contact' | 'air'): void {
    const { ctx, surface } = this.host;
    // Read out first, as the retired shot's values are still needed for its charges.
    const { owner, boost = 1, ignoreEntity, m, v, t: age } = shot;
    const { up: upright, quaternion: frame } = surfaceFrame(point, undefined, surface.center);
    // An opening below the least height is lifted by what is missing: 3 too low means 3 up. Above
    // that height the difference is negative and the point stays.
    const at = point.clone().addScaledVector(upright, Math.max(0, LOWEST_OPENING - surface.signedDistance(point)));
    const ammo = this.roundOf('clusterlet');
    const group = ++this.clusterSequence;
    // This must come before the spawning. The round's share of the budget is freed here; otherwise
    // round and charges would count together and the later ones could be refused.
    this.retire(shot, 'cluster-open');
    // The spread is worked out in a local frame about the origin. The inverse rotation brings the
    // velocity in, and `frame` and `at` take each charge back out. The roll grows with age: 1.5 s
    // gives 4.2 rad.
    const inFrame = toTriple(v.clone().applyQuaternion(frame.clone().invert()));
    const charges = clusterBomblets([0, 0, 0], inFrame, CLUSTER_ROLL * age);
    for (const { position, velocity, central } of charges) {
      // Damage starts from the charge's own value times the boost, not from the damage of the
      // parent round.
      const charge = this.spawnProjectile({
        position: new Vector3(...position).applyQuaternion(frame).add(at),
        velocity: new Vector3(...velocity).applyQuaternion(frame),
        owner,
        ammo,
        damage: ammo.damage * boost,
        ignoreEntity,
        skin: m.userData.skin,
      });
      // The parent held room for its charges, so a null here means that this rule is broken, and
      // half a cluster is not passed over in silence.
      if (!charge) throw new Error('Reserved globe cluster capacity was lost');
      charge.clusterGroup = group;
      charge.central = central;
      // The camera's round is handed on only if it was this one; a newer shot of the player keeps
      // its place.
      if (central && this.lastPlayerShot === shot) this.lastPlayerShot = charge;
    }
    this.combat.projectileFX.open(at, v, shot.ammo);
    ctx.tone(310, 130, 0.2, 0.14, 'triangle');
    ctx.message('КАССЕТА / СЕМЬ НЕПРИЯТНОСТЕЙ');
    const position = toTriple(at);
    // `group` is the number the charges carry as `clusterGroup`, which links this event to them.
    this.event({ type: 'cluster-open', ammo: shot.ammo.id, position, reason, charges: charges.length, age, group });
  }
}
