import type { Body } from 'cannon-es';
import { Vector3 } from 'three';
import type { GameEntity } from '../../contracts/game-entity';
import type { FlyingRounds } from './rounds-context';
import type { ShotRecord } from './shot-record';
import { burstSteelRound, isSteelRoundLost } from './steel-round';

const previous = new Vector3();
const middle = new Vector3();
const nearby: GameEntity[] = [];
const aircraft: GameEntity[] = [];

export function stepKinetic(rounds: FlyingRounds, shot: ShotRecord, body: Body): void {
  const { battle, terrain } = rounds.ctx;
  previous.copy(shot.p);
  shot.p.copy(body.position);
  shot.v.copy(body.velocity);
  battle.physics.sync(shot.m, body);
  if (!shot.detonation && shot.owner === 'p') meetAircraft(rounds, shot);
  const isOffMap = Math.abs(shot.p.x) > terrain.half || Math.abs(shot.p.z) > terrain.halfZ;
  if (shot.detonation) burstSteelRound(rounds.strikes, shot, shot.detonation);
  else if (isOffMap || isSteelRoundLost(shot, body, shot.p.y)) rounds.remove(shot);
}

/** Planes have no body that a steel round could touch. */
function meetAircraft(rounds: FlyingRounds, shot: ShotRecord): void {
  middle.lerpVectors(previous, shot.p, 0.5);
  aircraft.length = 0;
  for (const entity of rounds.ctx.battle.registry.near(middle, previous.distanceTo(shot.p), nearby)) {
    if (entity.air && entity.hitDamage) aircraft.push(entity);
  }
  if (aircraft.length === 0) return;
  const contact = rounds.surfaceShotContact(previous, shot.p, { owner: 'p', radius: 0 }, aircraft);
  if (!contact || typeof contact.hit === 'string') return;
  shot.detonation = contact.point;
  shot.aircraftHit = contact.hit;
}
