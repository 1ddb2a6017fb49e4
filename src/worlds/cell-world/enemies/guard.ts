import { Vector3 } from 'three';
import { clamp, smoothRamp } from '../../../math/scalars';
import { segmentWithinRadius } from '../../../math/segments';
import { CAPTURE, type Impact } from '../../cell-encounters';
import type { Behaviour } from './behaviour';
import type { CellEnemy } from './cell-enemy';
import { CELL_WARNING_TIMES } from './specs';

/** m, m/s, rad, rad/s and s. */
const GUARD = {
  noticeRange: 60,
  turnRate: 2.1,
  speed: 4.5,
  walk: { angle: 0.25, range: 30 },
  lock: { angle: 0.14, range: 39 },
  shortestDash: 8,
  longestDash: 28,
  dashTime: 0.8,
  cooldown: 3.3,
} as const;
const RAM = { halfWidth: 4.1, heightTolerance: 8, damage: 18, reason: 'РЕСНИЧНЫЙ ТАРАН' } as const;

const before = new Vector3();
const laneStart = new Vector3();
const laneEnd = new Vector3();

/** Whether the tank stands on that stretch, seen from above, and is near enough to the ground. */
function hasTankInLane({ world }: CellEnemy, from: Vector3, to: Vector3): boolean {
  const { pos } = world.ctx.player;
  if (Math.abs(pos.y - world.height(pos.x, pos.z)) >= RAM.heightTolerance) return false;
  return segmentWithinRadius(laneStart.copy(from).setY(pos.y), laneEnd.copy(to).setY(pos.y), pos, RAM.halfWidth);
}

/** It lights a lane of chevrons towards the tank and charges down it. */
export class GuardBehaviour implements Behaviour {
  readonly hunts = true;
  readonly restAfterStagger = CAPTURE.cooldown.staggered;

  step(enemy: CellEnemy, dt: number): void {
    const { phase, attackStart, attackTarget } = enemy;
    if (phase === 'idle') this.stalk(enemy, dt);
    else if (phase === 'warning' && attackStart && attackTarget) {
      enemy.pressure.circle(attackTarget, RAM.halfWidth, enemy.warningProgress);
      enemy.pressure.path(attackStart, attackTarget, RAM.halfWidth, enemy.warningProgress);
      if (enemy.phaseTime >= CELL_WARNING_TIMES.guard) enemy.transition('dash');
    } else if (phase === 'dash' && attackStart && attackTarget) this.dash(enemy, attackStart, attackTarget);
    else enemy.getOverIt();
  }

  isStaggeredBy({ phase }: CellEnemy, { weak }: Impact): boolean {
    return weak && phase !== 'dash';
  }

  threatens(enemy: CellEnemy): boolean {
    const { phase, pos, attackStart, attackTarget } = enemy;
    if (!attackStart || !attackTarget || (phase !== 'warning' && phase !== 'dash')) return false;
    return hasTankInLane(enemy, phase === 'dash' ? pos : attackStart, attackTarget);
  }

  private stalk(enemy: CellEnemy, dt: number): void {
    const { lock, walk } = GUARD;
    const distance = enemy.distanceToTank();
    if (!enemy.alerted && distance > GUARD.noticeRange) return;
    enemy.alerted = true;
    const error = enemy.turnTo(enemy.world.ctx.player.pos, dt, GUARD.turnRate);
    if (error < lock.angle && distance < lock.range && enemy.cooldown <= 0) {
      enemy.lockAttack(clamp(distance, GUARD.shortestDash, GUARD.longestDash));
    } else if (error < walk.angle && distance > walk.range) enemy.advance(GUARD.speed * dt);
  }

  private dash(enemy: CellEnemy, start: Vector3, target: Vector3): void {
    const { pos, phaseTime } = enemy;
    before.copy(pos);
    pos.lerpVectors(start, target, smoothRamp(phaseTime / GUARD.dashTime)).setY(before.y);
    if (!enemy.lastAttackHit && hasTankInLane(enemy, before, pos)) {
      enemy.lastAttackHit = true;
      enemy.woundTank(RAM.damage, RAM.reason);
      enemy.report('rammed');
    }
    if (phaseTime < GUARD.dashTime) return;
    enemy.attacks++;
    enemy.recover(GUARD.cooldown);
    if (!enemy.lastAttackHit) enemy.report('dodged');
  }
}
