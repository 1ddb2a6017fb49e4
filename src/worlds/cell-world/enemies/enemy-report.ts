import { Vector3 } from 'three';
import type { DirectContact } from '../../../engine/contracts/game-entity';
import { toTriple } from '../../../math/vectors';
import { TIMINGS } from '../../cell-encounters';
import type { CellEnemy } from './cell-enemy';
import { CELL_WARNING_TIMES } from './specs';

/** s until the next blow lands, where that is known. */
function timeToImpact({ kind, phase, phaseTime, cooldown }: CellEnemy): number | null {
  if (phase === 'warning') return Math.max(0, CELL_WARNING_TIMES[kind] - phaseTime);
  if (phase === 'closing') return Math.max(0, TIMINGS.closing - phaseTime);
  return phase === 'idle' && kind === 'driller' ? Math.max(0, cooldown) + CELL_WARNING_TIMES.driller : null;
}

/** What an enemy is up to, as plain data. */
export function enemyIntent(enemy: CellEnemy) {
  const { phase, phaseTime, cooldown, attackStart, attackTarget } = enemy;
  return {
    phase,
    phaseTime,
    cooldown,
    warningProgress: enemy.warningProgress,
    timeToImpact: timeToImpact(enemy),
    intentStart: attackStart && toTriple(attackStart),
    intentTarget: attackTarget && toTriple(attackTarget),
    threatensPlayer: enemy.manager.isTankExposed() && enemy.behaviour.threatens(enemy),
    recovering: phase === 'recover' || phase === 'stagger',
  };
}

/** What a "hit" event calls the struck mesh; a blast has none. */
export function struckPart({ mesh, instanceId }: DirectContact = {}) {
  if (!mesh) return {};
  const part = instanceId === undefined ? mesh.name || 'tissue' : `${mesh.name || 'organelle'}-${instanceId}`;
  return { part, mesh: mesh.name || mesh.geometry.type, instanceId };
}

export function enemyState(enemy: CellEnemy, withSupport: boolean) {
  const { id, kind, alive, hp, yaw, attacks, captures, lastAttackHit, fracture, rig, pressure } = enemy;
  const intent = enemyIntent(enemy);
  const position = toTriple(enemy.pos);
  const aimPoint = toTriple(enemy.aimPoint());
  return {
    id,
    kind,
    alive,
    hp,
    maxHp: enemy.spec.hp,
    ...intent,
    position,
    pos: position,
    aimPoint,
    faceOrigin: aimPoint,
    facePoint: rig.nose && toTriple(rig.nose.getWorldPosition(new Vector3())),
    yaw,
    forward: [Math.sin(yaw), 0, Math.cos(yaw)],
    attacks,
    captures,
    lastAttackHit,
    warning: pressure.warning.visible,
    target: intent.intentTarget,
    queuedHits: enemy.impacts.length,
    fracture: fracture && { ...fracture },
    ...pressure.state(),
    ...(withSupport && { support: rig.sampleSupport(enemy.world.height) }),
  };
}
