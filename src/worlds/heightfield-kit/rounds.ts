import type { Body } from 'cannon-es';
import { type Object3D, Vector3 } from 'three';
import { type RoundSpec, roundSpec } from '../../catalogues/round-spec';
import type { ContactHit } from '../../engine/contracts/game-entity';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import {
  type CollideEvent,
  clusterBomblets,
  clusterShouldOpen,
  contactPointOn,
  createPearBody,
  MUZZLE_TIME,
  type TerrainPhysics,
  type TestedShot,
} from '../../engine/library';
import { ballisticStep } from '../../math/ballistics';
import { emptyList } from '../../math/lists';
import { beats } from '../../math/scalars';
import { copyPoint, type Point3, toTriple } from '../../math/vectors';
import { poseRoundModel } from '../../models/rounds/round-model';
import { WorldShotCamera } from '../world-shot-camera';
import type { WorldEvent } from './event-ring';
import type { Round, RoundOwner, RoundRules } from './round';
import { RoundStrikes, type StrikeParts } from './round-strikes';

interface RoundsParts extends StrikeParts {
  ctx: Pick<
    HeightfieldWorldContext,
    'player' | 'supplies' | 'roundSkin' | 'hit' | 'hitReport' | 'followEnabled' | 'followState'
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
const tested: TestedShot = {};

/** Every round over a height field, and the camera that flies with the player's. */
export class Rounds {
  readonly shots: Round[] = [];
  readonly camera: WorldShotCamera;
  private readonly strikes: RoundStrikes;
  private readonly anchors: Point3[] = [];
  private serial = 0;
  /** The world's clock when the camera last took up a round: of a volley it follows only the first. */
  private lastCameraLaunch = -1;

  constructor(
    private readonly parts: RoundsParts,
    private readonly rules: RoundRules,
  ) {
    const { ctx, physics } = parts;
    this.camera = new WorldShotCamera({ player: ctx.player, physics, ctx, shots: this.shots });
    this.strikes = new RoundStrikes(parts, rules);
  }

  hasRoomFor(count: number): boolean {
    return this.shots.length + count <= this.rules.most;
  }

  /** Puts one round in flight; false when too many fly. */
  shot(origin: Point3, velocity: Point3, ammo: RoundSpec, owner: RoundOwner = 'player'): boolean {
    if (!this.hasRoomFor(1)) return false;
    const { ctx, time, scene, physics } = this.parts;
    const round: Round = {
      id: `${this.rules.idPrefix}${++this.serial}`,
      p: new Vector3().copy(origin),
      v: new Vector3().copy(velocity),
      m: ctx.supplies.roundModels.buildRoundModel(ammo.id, ctx.roundSkin),
      ammo: { ...ammo },
      owner,
      age: 0,
      skip: new Set(),
      hitEntities: new Set(),
      penetrations: 0,
      hitReported: false,
    };
    poseRoundModel(round.m, origin, velocity, 0);
    scene.add(round.m);
    if (ammo.kinetic) this.arm(round, createPearBody(physics, origin, velocity, { mass: ammo.mass }));
    this.shots.push(round);
    if (owner === 'player' && time.clock !== this.lastCameraLaunch) {
      this.lastCameraLaunch = time.clock;
      this.camera.begin(round);
    }
    this.parts.event({
      type: 'launch',
      ammo: ammo.id,
      owner,
      position: toTriple(origin),
      velocity: toTriple(velocity),
    });
    return true;
  }

  /** Keeps the static bodies round the tank and round every round in the physics; at the start of a step. */
  streamBodies(): void {
    const { anchors, parts } = this;
    emptyList(anchors);
    anchors.push(parts.ctx.player.pos);
    for (const { p } of this.shots) anchors.push(p);
    parts.physics.regions.update(anchors);
  }

  /** Rounds, then their camera. The newest come first: what they turn into starts to fly in the next step. */
  update(dt: number): void {
    const { shots } = this;
    for (let index = shots.length - 1; index >= 0; index--) {
      const round = shots[index]!;
      if (this.advance(round, dt)) continue;
      shots.splice(index, 1);
      round.m.removeFromParent();
      this.parts.physics.remove(round.body);
    }
    this.camera.update(dt);
  }

  /** Pictures show a moment `lag` seconds before the last step. */
  poseModels(lag: number): void {
    for (const { m, p, v, fuse } of this.shots) m.position.copy(p).addScaledVector(v, fuse === undefined ? -lag : 0);
  }

  /** For inspection. */
  report() {
    return {
      rounds: this.shots.map(({ ammo, body, fuse = 0, penetrations }) => ({
        ammo: ammo.id,
        kinetic: body !== undefined,
        fuse,
        penetrations,
      })),
      kinetics: this.parts.physics.kinetics.size,
    };
  }

  /** The listener runs inside the physics step: it only takes a note. */
  private arm(round: Round, body: Body): void {
    round.body = body;
    body.addEventListener('collide', ({ body: other, contact }: CollideEvent) => {
      const isLeavingTank = other === this.parts.physics.tank && round.age < MUZZLE_TIME;
      if (contact?.enabled && !isLeavingTank) round.detonation ??= contactPointOn(body, contact, new Vector3());
    });
  }

  /** False when the round is gone. */
  private advance(round: Round, dt: number): boolean {
    round.age += dt;
    if (round.fuse !== undefined) {
      round.fuse -= dt;
      if (round.fuse > 0) return true;
      this.strikes.burstStuck(round);
      return false;
    }
    const { p, v, ammo, age } = round;
    const contact = this.fly(round, dt);
    if (beats(age, dt, TRAIL_PUFFS_PER_SECOND)) this.parts.effects.trail(round);
    if (contact) return this.meet(round, contact);
    if (ammo.cluster && clusterShouldOpen(age, v.y, p.y - this.parts.height(p.x, p.z))) {
      this.openCluster(round);
      return false;
    }
    return age <= this.rules.lifetime && !this.rules.isOutside(p);
  }

  private fly(round: Round, dt: number): ContactHit | undefined {
    const { p, v, m, body, ammo, detonation } = round;
    previous.copy(p);
    if (body) {
      p.copy(body.position);
      v.copy(body.velocity);
      this.parts.physics.sync(m, body);
    } else {
      ballisticStep(p, v, dt);
      poseRoundModel(m, p, v, round.age);
    }
    if (detonation) return { hit: 'g', point: detonation, fraction: 1 };
    tested.owner = round.owner === 'player' ? 'p' : 'e';
    tested.radius = ammo.radius;
    tested.kinetic = ammo.kinetic;
    tested.skipParts = round.skip;
    tested.skipEntities = round.hitEntities;
    return this.parts.contact(previous, p, tested);
  }

  /** True when the round lives on. */
  private meet(round: Round, contact: ContactHit): boolean {
    const { rules, strikes } = this;
    const { ammo } = round;
    const { hit } = contact;
    round.p.copy(contact.point);
    this.noteContact(round, contact);
    if (ammo.penetration && typeof hit === 'object' && rules.isPierced(hit, contact)) {
      if (strikes.pierce(round, hit, contact)) return true;
      if (!rules.explodesWhenSpent) return false;
    }
    if (ammo.fuse) {
      round.fuse = ammo.fuse;
      round.fuseContact = contact;
      return true;
    }
    if (hit === 'pl' && strikes.glancesOffTank(round, contact)) return true;
    if (ammo.cluster) this.openCluster(round);
    else strikes.burst(round, contact);
    return false;
  }

  private noteContact(round: Round, { hit, point, weak = false }: ContactHit): void {
    const { rules, parts } = this;
    const { ammo, owner } = round;
    if (typeof hit === 'object' && owner === 'player' && (rules.countsEveryContact || !round.hitReported)) {
      round.hitReported = true;
      parts.ctx.hit();
    }
    const target = typeof hit === 'object' ? rules.nameOf(hit) : hit === 'pl' ? 'tank' : hit;
    parts.event({ type: 'contact', ammo: ammo.id, owner, target, position: toTriple(point), weak });
  }

  private openCluster({ p, v, ammo, owner }: Round): void {
    const { effects, time } = this.parts;
    effects.open(p, v, ammo);
    for (const { position, velocity } of clusterBomblets(toTriple(p), toTriple(v), time.clock)) {
      this.shot(copyPoint(position, chargePosition), copyPoint(velocity, chargeVelocity), CHARGE, owner);
    }
  }
}
