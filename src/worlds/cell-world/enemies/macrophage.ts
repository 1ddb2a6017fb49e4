import { flatLength } from '../../../math/scalars';
import { CAPTURE, CaptureClock, HEAVY_HIT, type Impact, TIMINGS } from '../../cell-encounters';
import type { Behaviour } from './behaviour';
import type { CellEnemy } from './cell-enemy';

/** Per second, on the held tank's way over the ground. */
const GRIP = 3;

/** m over the ground between the tank and the middle of the ring. */
function offCentre({ world, attackTarget }: CellEnemy): number {
  const { pos } = world.ctx.player;
  return attackTarget ? flatLength(pos.x - attackTarget.x, pos.z - attackTarget.z) : Infinity;
}

function hasTankInRing(enemy: CellEnemy): boolean {
  const rise = enemy.world.ctx.player.pos.y - (enemy.attackTarget?.y ?? Infinity);
  return offCentre(enemy) < CAPTURE.radius && Math.abs(rise) < CAPTURE.heightTolerance;
}

/** It stalks the tank, marks a ring ahead of itself, closes its arms round it and holds what it finds there. */
export class MacrophageBehaviour implements Behaviour {
  readonly hunts = true;
  readonly restAfterStagger = CAPTURE.cooldown.staggered;
  private readonly wounds = new CaptureClock();

  step(enemy: CellEnemy, dt: number): void {
    const { phase, phaseTime, attackTarget } = enemy;
    if (phase === 'idle') this.stalk(enemy, dt);
    else if (phase === 'warning' && attackTarget) {
      enemy.pressure.circle(attackTarget, CAPTURE.radius, enemy.warningProgress);
      if (phaseTime < TIMINGS.macrophageWarning) return;
      enemy.attacks++;
      enemy.transition('closing');
    } else if (phase === 'closing' && phaseTime >= TIMINGS.closing) this.close(enemy);
    else if (phase === 'captured') this.hold(enemy, dt);
    else enemy.getOverIt();
  }

  isStaggeredBy(_enemy: CellEnemy, { weak, damage }: Impact): boolean {
    return weak || damage >= HEAVY_HIT;
  }

  threatens(enemy: CellEnemy): boolean {
    return (enemy.phase === 'warning' || enemy.phase === 'closing') && hasTankInRing(enemy);
  }

  private stalk(enemy: CellEnemy, dt: number): void {
    const { lock, walk } = CAPTURE;
    const distance = enemy.distanceToTank();
    if (!enemy.alerted && distance > CAPTURE.noticeRange) return;
    enemy.alerted = true;
    const error = enemy.turnTo(enemy.world.ctx.player.pos, dt, CAPTURE.turnRate);
    if (error < lock.angle && distance < lock.range && enemy.cooldown <= 0) enemy.lockAttack(lock.ahead);
    else if (error < walk.angle && distance > walk.range) enemy.advance(CAPTURE.speed * dt);
  }

  private close(enemy: CellEnemy): void {
    enemy.lastAttackHit = hasTankInRing(enemy);
    if (!enemy.lastAttackHit) {
      enemy.recover(CAPTURE.cooldown.dodged);
      enemy.report('dodged');
      return;
    }
    enemy.transition('captured');
    enemy.captures++;
    this.wounds.start();
    enemy.report('captured');
  }

  private hold(enemy: CellEnemy, dt: number): void {
    if (offCentre(enemy) > CAPTURE.escapeRadius) {
      enemy.recover(CAPTURE.cooldown.escaped);
      enemy.report('released', { reason: 'drove-away' });
      return;
    }
    const velocity = enemy.world.physics.tank?.velocity;
    const slowing = Math.exp(-GRIP * dt);
    velocity?.set(velocity.x * slowing, velocity.y, velocity.z * slowing);
    if (this.wounds.tick(dt)) enemy.woundTank(CAPTURE.damage, CAPTURE.reason);
    if (enemy.phaseTime < CAPTURE.longestHold) return;
    enemy.recover(CAPTURE.cooldown.ended);
    enemy.report('released', { reason: 'capture-ended' });
  }
}
