import { Vector3 } from 'three';
import { ballisticStep } from '../../../math/ballistics';
import { poseRoundModel, type RoundModel } from '../../../models/rounds/round-model';
import type { ContactHit, GameEntity } from '../../contracts/game-entity';
import { tankMeshContact } from '../damage/tank-mesh-contact';
import { clusterShouldOpen } from './cluster';
import { ROUND_LIFETIME } from './round-figures';
import { resolveStrike } from './round-strike';
import { leaveTrail } from './round-trail';
import type { FlyingRounds } from './rounds-context';
import { CONTACT_MARGIN, type TestedShot } from './shot-contact';
import type { ShotRecord } from './shot-record';

const LOWEST = -40; // m

const previous = new Vector3();
const middle = new Vector3();
const nearby: GameEntity[] = [];
const tested: TestedShot = {};

export function stepBallistic(rounds: FlyingRounds, shot: ShotRecord, dt: number): void {
  const { ground, effects } = rounds.ctx.battle;
  previous.copy(shot.p);
  ballisticStep(shot.p, shot.v, dt);
  poseModel(shot);
  const hasPuffed = leaveTrail(effects, shot, dt);
  if (hasPuffed && shot.owner === 'p' && shot.m.userData.shape) rounds.ctx.shotEffects.trail(shot);

  const contact = findContact(rounds, shot);
  const { ammo, p, v, t } = shot;
  if (contact) resolveStrike(rounds.strikes, shot, contact);
  else if (ammo?.cluster && clusterShouldOpen(t, v.y, p.y - ground.heightWithDeck(p.x, p.z))) {
    rounds.openCluster(shot, p, 'air');
  } else if (t > ROUND_LIFETIME || p.y < LOWEST) rounds.remove(shot);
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
