/*
 * Keeps a world's rounds from launch to removal. `shot` builds a round and lists it; `update` lets
 * the library step the list, which comes back here for contacts, trails and steel rounds. A strike
 * is resolved through `strikes`, whose callbacks return to `remove`, `openCluster` and
 * `onContact`, so the list can shrink or grow in the middle of a step. The bodies around the
 * rounds have to be streamed before the step that needs them.
 */
import type { Body } from 'cannon-es';
import { type Object3D, Vector3 } from 'three';
import { type RoundSpec, roundSpec } from '../../catalogues/round-spec';
import type { ShotOwner } from '../../engine/contracts/battle-context';
import type { ContactHit } from '../../engine/contracts/game-entity';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import {
  clusterBomblets,
  type FlightWorld,
  followBody,
  launchSteelRound,
  poseBetweenSteps,
  poseModel,
  resolveStrike,
  type StrikeContact,
  type StrikeWorld,
  stepRounds,
  type TerrainPhysics,
  type TestedShot,
  takeOut,
} from '../../engine/library';
import { emptyList } from '../../math/lists';
import { beats } from '../../math/scalars';
import { copyPoint, type Point3, toTriple } from '../../math/vectors';
import { WorldShotCamera } from '../world-shot-camera';
import type { WorldEvent } from './event-ring';
import type { Round, RoundRules } from './round';
import { fieldStrikes, type StrikeParts } from './round-strikes';

interface RoundsParts extends StrikeParts {
  ctx: Pick<
    HeightfieldWorldContext,
    'player' | 'supplies' | 'roundSkin' | 'damage' | 'hit' | 'hitReport' | 'followEnabled' | 'followState'
  >;
  time: { readonly clock: number };
  scene: Object3D;
  physics: TerrainPhysics;
  /** The ground above which a cluster round opens. */
  height: HeightAt;
  /** The first thing on a round's way. `shot` is good for this call only. */
  contact(from: Vector3, to: Vector3, shot: TestedShot): ContactHit | undefined;
  event(event: WorldEvent): void;
}

const TRAIL_PUFFS_PER_SECOND = 15;
const CHARGE = roundSpec('clusterlet');

const previous = new Vector3();
const chargePosition = new Vector3();
const chargeVelocity = new Vector3();
/**
 * Filled anew for each contact test, so that a test makes no object.
 */
const tested: TestedShot = {};

const nameOf = (owner: ShotOwner): string => (owner === 'p' ? 'player' : 'enemy');

/** Every round over the height field of a further world, and the camera that flies with the player's. */
export class Rounds implements FlightWorld<Round> {
  /**
   * The camera holds this same array: change it in place, since a new one would leave the camera
   * with the old list.
   */
  readonly shots: Round[] = [];
  readonly camera: WorldShotCamera;
  readonly strikes: StrikeWorld<Round>;
  readonly height: HeightAt;
  private readonly anchors: Point3[] = [];
  private serial = 0;
  /** The world's clock when the camera last took up a round: of a volley it follows only the first. */
  private lastCameraLaunch = -1;

  constructor(
    private readonly parts: RoundsParts,
    private readonly rules: RoundRules,
  ) {
    const { ctx, physics, height } = parts;
    this.height = height;
    this.camera = new WorldShotCamera({ player: ctx.player, physics, ctx, shots: this.shots });
    // `onContact` can be read from `this` already, because class fields are set before the
    // constructor's body runs.
    this.strikes = fieldStrikes(parts, rules, this);
  }

  hasRoomFor(count: number): boolean {
    // With `most` at 40 and 38 rounds in flight, two more fit and three do not.
    return this.shots.length + count <= this.rules.most;
  }

  /** Puts one round in flight; undefined when too many fly. `boost` is the factor on its damage and its charges'. */
  shot(
    origin: Point3,
    velocity: Point3,
    ammo: RoundSpec,
    { owner = 'p', boost = 1 }: { owner?: ShotOwner; boost?: number } = {},
  ): Round | undefined {
    // Tested before anything is built, so a refused round uses up no id, adds no model and reports
    // no launch.
    if (!this.hasRoomFor(1)) return undefined;
    const { ctx, time, scene, physics } = this.parts;
    // Copied, because callers may pass vectors that they use again, as `openCluster` does for each
    // of its charges.
    const v = new Vector3().copy(velocity);
    const round: Round = {
      id: `${this.rules.idPrefix}${++this.serial}`,
      p: new Vector3().copy(origin),
      v,
      initial: v.clone(),
      m: ctx.supplies.roundModels.buildRoundModel(ammo.id, ctx.roundSkin),
      owner,
      ammo,
      dmg: ammo.damage * boost,
      boost,
      R: ammo.radius,
      t: 0,
      tr: 0,
    };
    scene.add(round.m);
    if (ammo.kinetic) launchSteelRound({ physics, player: ctx.player }, undefined, round, ammo);
    else poseModel(round);
    this.shots.push(round);
    // Rounds launched at the same clock reading count as one volley. The start value of -1 lets a
    // launch at clock 0 be followed too.
    if (owner === 'p' && time.clock !== this.lastCameraLaunch) {
      this.lastCameraLaunch = time.clock;
      this.camera.begin(round);
    }
    this.parts.event({
      type: 'launch',
      ammo: ammo.id,
      owner: nameOf(owner),
      position: toTriple(origin),
      velocity: toTriple(velocity),
    });
    return round;
  }

  /** Keeps the static bodies round the tank and round every round in the physics; at the start of a step. */
  streamBodies(): void {
    const { anchors, parts } = this;
    emptyList(anchors);
    anchors.push(parts.ctx.player.pos);
    // The positions themselves, not copies; the list is filled again at every call, so rounds that
    // are gone drop out.
    for (const { p } of this.shots) anchors.push(p);
    parts.physics.regions.update(anchors);
  }

  /** Rounds, then their camera. */
  update(dt: number): void {
    // The camera comes second, so that it sees where the rounds are after this step and which of
    // them have gone.
    stepRounds(this, this.shots, dt);
    this.camera.update(dt);
  }

  poseModels(lag: number): void {
    poseBetweenSteps(this.shots, lag);
  }

  /** For inspection. */
  report() {
    return {
      rounds: this.shots.map(({ ammo, body, embedded, penetrations = 0 }) => ({
        ammo: ammo.id,
        kinetic: body !== undefined,
        fuse: embedded?.remaining ?? 0,
        penetrations,
      })),
      kinetics: this.parts.physics.kinetics.size,
    };
  }

  /**
   * All five fields are written each time, even with undefined; otherwise the pierced parts of one
   * round would be skipped for the next.
   */
  findContact({ p, owner, R, ammo, pierced, hitEntities }: Round, from: Vector3): ContactHit | undefined {
    tested.owner = owner;
    tested.radius = R;
    tested.kinetic = ammo.kinetic;
    tested.skipParts = pierced;
    tested.skipEntities = hitEntities;
    return this.parts.contact(from, p, tested);
  }

  leaveTrail(round: Round, dt: number): void {
    // Counted on the round's own age, so rounds launched at different moments do not puff in
    // unison.
    if (beats(round.t, dt, TRAIL_PUFFS_PER_SECOND)) this.parts.effects.trail(round);
  }

  /** It goes off at the first touch of its body, or in a creature, which has none. */
  stepSteel(round: Round, body: Body, dt: number): void {
    // Taken before the body moves the round: the contact test needs the stretch between the old
    // place and the new one.
    previous.copy(round.p);
    followBody(round, body, this.parts.physics);
    this.leaveTrail(round, dt);
    const { detonation } = round;
    // A touch of the body wins over the search, which is then not made; fraction 1 puts it at the
    // end of the stretch.
    const contact = detonation
      ? { hit: 'g' as const, point: detonation, fraction: 1 }
      : this.findContact(round, previous);
    // A contact comes before the limits, so a round that strikes in the step in which its lifetime
    // runs out still takes effect.
    if (contact) resolveStrike(this.strikes, round, contact);
    else if (this.isLost(round)) this.remove(round);
  }

  isLost({ t, p }: Round): boolean {
    return t > this.rules.lifetime || this.rules.isOutside(p);
  }

  remove(round: Round): void {
    takeOut(this.shots, round, this.parts.physics);
  }

  openCluster(round: Round, point: Vector3): void {
    const { effects, time } = this.parts;
    const { v, ammo } = round;
    // Removed first, to free its place for a charge. With `most` at 40 and 40 in flight, one
    // charge gets in and `shot` refuses the others.
    this.remove(round);
    effects.open(point, v, ammo);
    for (const { position, velocity } of clusterBomblets(toTriple(point), toTriple(v), time.clock)) {
      // The opened round serves as the options: its owner and boost pass to the charges. With a
      // boost of 1.5, a charge of 20 damage deals 30.
      this.shot(copyPoint(position, chargePosition), copyPoint(velocity, chargeVelocity), CHARGE, round);
    }
  }

  /**
   * A field and not a method, because it is handed on without its object and still needs `this`.
   */
  readonly onContact = (round: Round, { hit, point, weak = false }: StrikeContact): void => {
    const { rules, parts } = this;
    const { ammo, owner } = round;
    round.p.copy(point);
    // Ground and tank arrive as strings and count for nothing here. A player's round that goes
    // through two creatures scores two hits with `countsEveryContact`, otherwise one.
    if (typeof hit === 'object' && owner === 'p' && (rules.countsEveryContact || !round.hitReported)) {
      round.hitReported = true;
      parts.ctx.hit();
    }
    const target = typeof hit === 'object' ? rules.nameOf(hit) : hit === 'pl' ? 'tank' : hit;
    parts.event({ type: 'contact', ammo: ammo.id, owner: nameOf(owner), target, position: toTriple(point), weak });
  };
}
