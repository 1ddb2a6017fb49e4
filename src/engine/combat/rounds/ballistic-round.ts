import { Vector3 } from 'three';
import { ballisticStep } from '../../../math/ballistics';
import { toTriple } from '../../../math/vectors';
import { poseRoundModel, type RoundModel } from '../../../models/rounds/round-model';
import type { ContactHit, GameEntity } from '../../contracts/game-entity';
import type { HitSnapshot } from '../../contracts/hit-snapshot';
import type { TankHitResult } from '../../contracts/tank-hit';
import { hitSnapshot } from '../damage/hit-snapshot';
import { isEnemyTank } from '../damage/tank-combat';
import { tankMeshContact } from '../damage/tank-mesh-contact';
import { clusterShouldOpen } from './cluster';
import { embed, tankOf } from './embedded-round';
import { frameImpact } from './impact-view';
import { PIERCE_DAMAGE, PIERCE_ENERGY, PIERCE_SPEED, RICOCHET_LOSS } from './round-figures';
import { lightRoundFire } from './round-fire';
import { leaveTrail } from './round-trail';
import type { FlyingRounds } from './rounds-context';
import { CONTACT_MARGIN, type TestedShot } from './shot-contact';
import type { ShotRecord, Tank } from './shot-record';

const LIFETIME = 14; // s
const LOWEST = -40; // m
const MOST_RICOCHETS = 2;

const previous = new Vector3();
const middle = new Vector3();
const heading = new Vector3();
const normal = new Vector3();
const nearby: GameEntity[] = [];
const tested: TestedShot = {};

export function stepBallistic(rounds: FlyingRounds, shot: ShotRecord, dt: number): void {
  const { ground } = rounds.ctx.battle;
  previous.copy(shot.p);
  ballisticStep(shot.p, shot.v, dt);
  poseModel(shot);
  leaveTrail(rounds.ctx, shot, dt);

  const contact = findContact(rounds, shot);
  const { ammo } = shot;
  if (contact?.part && ammo?.penetration) pierceParts(rounds, shot, contact, ammo.penetration);
  else if (contact && ammo?.fuse) embed(rounds, shot, contact, ammo.fuse);
  else if (ammo?.cluster && contact) openBefore(rounds, shot, contact.point);
  else if (ammo?.cluster && clusterShouldOpen(shot.t, shot.v.y, shot.p.y - ground.heightWithDeck(shot.p.x, shot.p.z))) {
    rounds.openCluster(shot, shot.p, 'air');
  } else if (contact) strike(rounds, shot, contact);
  else if (shot.t > LIFETIME || shot.p.y < LOWEST) rounds.remove(shot);
}

/** Round models roll by themselves; bombs are plain cylinders that fall lengthwise. */
export function poseModel({ m, p, v, t, owner }: ShotRecord): void {
  if (m.userData.shape) {
    poseRoundModel(m as RoundModel, p, v, t);
    return;
  }
  m.position.copy(p);
  if (owner !== 'b') return;
  m.lookAt(middle.addVectors(p, v));
  m.rotateX(Math.PI / 2);
}

function findContact(rounds: FlyingRounds, shot: ShotRecord): ContactHit | undefined {
  const { registry, player } = rounds.ctx.battle;
  const { p, owner, piercedTanks } = shot;
  middle.lerpVectors(previous, p, 0.5);
  registry.near(middle, previous.distanceTo(p) / 2 + CONTACT_MARGIN, nearby);
  if (piercedTanks) {
    for (let index = nearby.length - 1; index >= 0; index--) {
      if (piercedTanks.has(nearby[index]!)) nearby.splice(index, 1);
    }
  }
  tested.owner = owner;
  tested.radius = shot.R;
  tested.skipParts = shot.pierced;
  tested.ignoreEntity = shot.originAircraft;
  const contact = rounds.surfaceShotContact(previous, p, tested, nearby);
  if (owner === 'p' || !player.alive) return contact;
  const hull = tankMeshContact(player, previous, p);
  return hull && hull.fraction < (contact?.fraction ?? Number.POSITIVE_INFINITY) ? { ...hull, hit: 'pl' } : contact;
}

/** A cluster round opens a little before what it has struck, so that its charges have room. */
function openBefore(rounds: FlyingRounds, shot: ShotRecord, point: Vector3): void {
  rounds.openCluster(shot, point.addScaledVector(heading.copy(shot.v).normalize(), -0.8), 'contact');
}

/** Sends a round on, weaker, behind what it went through; it is spent at the last one. */
function goThrough(rounds: FlyingRounds, shot: ShotRecord, point: Vector3, clearance: number, limit: number): void {
  shot.p.copy(point).addScaledVector(heading.copy(shot.v).normalize(), clearance);
  shot.dmg *= PIERCE_DAMAGE;
  shot.v.multiplyScalar(PIERCE_SPEED);
  if ((shot.penetrations ?? 0) < limit) return;
  frameImpact(rounds, shot, point);
  rounds.remove(shot);
}

function pierceParts(rounds: FlyingRounds, shot: ShotRecord, { hit, part, point }: ContactHit, limit: number): void {
  const { battle, chains, hitReport, shotEffects } = rounds.ctx;
  const { ammo, dmg, v } = shot;
  const shape = part?.shape;
  if (typeof hit === 'string' || !part || !ammo) return;
  const before = shot.owner === 'p' ? hitSnapshot(hit, part) : undefined;
  shot.pierced ??= new Set();
  shot.penetrations = (shot.penetrations ?? 0) + 1;
  shot.impactRoot ??= chains.root();
  heading.copy(v).normalize();
  if (shape) {
    shot.pierced.add(shape.id);
    hit.impact?.({
      shape,
      damage: dmg,
      energy: dmg * PIERCE_ENERGY,
      speed: v.length(),
      direction: toTriple(heading),
      root: shot.impactRoot,
      depth: 0,
      position: toTriple(point),
    });
  }
  battle.effects.sparkBurst(point, false);
  shotEffects.impact(point, ammo, v);
  battle.replay.mark(point);
  if (before) hitReport.resolved(before, { penetration: true });
  rounds.logShotEvent({
    type: 'pierce',
    ammo: ammo.id,
    count: shot.penetrations,
    target: hit.kind,
    part: part.id,
    damage: dmg,
    position: toTriple(point),
  });
  goThrough(rounds, shot, point, 0.03, limit);
}

/** The round has met something that neither lets it through nor holds it. */
function strike(rounds: FlyingRounds, shot: ShotRecord, contact: ContactHit): void {
  const tank = tankOf(rounds, contact.hit);
  if (tank) {
    const result = strikeTank(rounds, shot, contact, tank);
    if (result?.status === 'ricochet' && glanceOffArmour(rounds, shot, contact, result)) return;
    if (result?.status === 'penetration' && shot.ammo?.penetration) {
      pierceTank(rounds, shot, contact.point, tank, shot.ammo.penetration);
      return;
    }
  } else if (typeof contact.hit === 'object' && contact.hit.rock) {
    if (glanceOffRock(rounds, shot, contact.hit, contact.point)) return;
    const { sound, player } = rounds.ctx.battle;
    sound.hit(contact.point.distanceTo(player.pos));
  }
  burst(rounds, shot, contact, tank);
}

function strikeTank(
  { ctx }: FlyingRounds,
  shot: ShotRecord,
  contact: ContactHit,
  tank: Tank,
): TankHitResult | undefined {
  const { battle, hitReport, playerDamage } = ctx;
  const { point } = contact;
  const hit = {
    source: 'direct',
    hitId: `${shot.id}:${shot.penetrations ?? 0}`,
    point,
    normal: contact.normal,
    direction: shot.v,
    velocity: shot.v,
    ammo: shot.ammo ?? { id: 'ap' },
  };
  const result = isEnemyTank(tank) ? tank.damage?.(shot.dmg, hit) : tank.damage(shot.dmg, 'ПОПАДАНИЕ СНАРЯДА', hit);
  if (shot.owner === 'p') {
    battle.score.stats.hits++;
    hitReport.tank(result);
  }
  if (tank === battle.player && result && !result.duplicate && result.status !== 'ricochet') {
    playerDamage.playerTrackImpact(point, 0.8 * shot.dmg);
  }
  return result;
}

/** False when the round has bounced often enough. */
function glanceOffArmour(
  { ctx }: FlyingRounds,
  shot: ShotRecord,
  contact: ContactHit,
  { reflection }: TankHitResult,
): boolean {
  ctx.battle.effects.sparkBurst(contact.point, true);
  if ((shot.ric ?? 0) >= MOST_RICOCHETS || !reflection || !contact.normal) return false;
  bounce(shot, heading.fromArray(reflection), contact.point, contact.normal, 0.18);
  return true;
}

function pierceTank(rounds: FlyingRounds, shot: ShotRecord, point: Vector3, tank: Tank, limit: number): void {
  const { battle, shotEffects } = rounds.ctx;
  shot.piercedTanks ??= new Set();
  shot.piercedTanks.add(tank);
  shot.penetrations = (shot.penetrations ?? 0) + 1;
  battle.effects.sparkBurst(point, false);
  if (shot.ammo) shotEffects.impact(point, shot.ammo, shot.v);
  rounds.logShotEvent({
    type: 'pierce',
    ammo: shot.ammo?.id,
    count: shot.penetrations,
    target: 'tank',
    position: toTriple(point),
  });
  goThrough(rounds, shot, point, 0.04, limit);
}

/** Small rounds at a grazing angle skip off boulders. */
function glanceOffRock({ ctx }: FlyingRounds, shot: ShotRecord, rock: GameEntity, point: Vector3): boolean {
  const { battle, hitReport } = ctx;
  const speed = shot.v.length();
  normal.subVectors(point, rock.pos).normalize();
  heading.copy(shot.v).normalize();
  const steepness = -heading.dot(normal);
  if (shot.R >= 20 || shot.ammo?.id === 'clusterlet' || (shot.ric ?? 0) >= MOST_RICOCHETS) return false;
  if (steepness <= 0 || steepness >= 0.38 || speed <= 18) return false;
  bounce(shot, heading.reflect(normal), point, normal, 0.8);
  battle.effects.sparkBurst(point, true);
  battle.feed.message('РИКОШЕТ');
  if (shot.owner === 'p') hitReport.show('ricochet', 'РИКОШЕТ', 'СНАРЯД УШЁЛ В СТОРОНУ');
  return true;
}

function bounce(shot: ShotRecord, direction: Vector3, point: Vector3, off: Vector3, clearance: number): void {
  const speed = shot.v.length() * RICOCHET_LOSS;
  shot.v.copy(direction).multiplyScalar(speed);
  shot.p.copy(point).addScaledVector(off, clearance);
  shot.ric = (shot.ric ?? 0) + 1;
  shot.dmg *= RICOCHET_LOSS;
}

/** The end of the round. */
function burst(rounds: FlyingRounds, shot: ShotRecord, contact: ContactHit, tank: Tank | undefined): void {
  const { battle, hitReport, shotEffects } = rounds.ctx;
  const { hit, part, point, proximity } = contact;
  const { ammo, owner, R } = shot;
  const entity = typeof hit === 'object' ? hit : undefined;
  const damage = shot.dmg * (entity ? 1.15 : 1);
  if (owner === 'p' && entity?.air) battle.score.stats.hits++;
  if (hit !== 'g') battle.effects.sparkBurst(point, entity?.rock === true);
  if (ammo) shotEffects.impact(point, ammo, shot.v);
  frameImpact(rounds, shot, point);
  const before: HitSnapshot | undefined = owner === 'p' && entity && !tank ? hitSnapshot(entity, part) : undefined;
  rounds.remove(shot);
  battle.explode(point, R, damage, 1, {
    ...ammo,
    combatDirect: tank,
    direct: entity?.air && !proximity ? entity : undefined,
  });
  if (before) hitReport.resolved(before);
  lightRoundFire(battle, shot, point);
}
