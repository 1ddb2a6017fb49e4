import type { Vector3 } from 'three';
import type { ShotEffects } from '../../engine/contracts/effects';
import { UP } from '../../math/axes';
import { leastOf } from '../../math/lists';
import type { Explode } from '../heightfield-kit';
import type { EnemyDnaTarget } from './foreign-cell/enemy-dna-target';
import type { MembraneTarget } from './foreign-cell/membrane-target';
import type { CellSite } from './site';

interface BlastParts extends Pick<CellSite, 'ctx' | 'progress' | 'physics' | 'fragments' | 'burst' | 'damage'> {
  effects: Pick<ShotEffects, 'impact'>;
  shellEntity: MembraneTarget;
  coreEntity: EnemyDnaTarget;
}

/** What is left of a blast's damage for those whom it did not strike, before the distance. */
const SPLASH = { enemy: 0.65, membrane: 0.6, enemyDna: 0.5, player: 0.22 };
/** m beyond the blast's radius. */
const REACH = { enemyDna: 5, player: 2 };
const LARGEST_FLASH = 8;
const PUSH_PER_METRE = 500;
const PLAIN_BLAST = { id: 'ap', color: 0xffd0a0 };
/** Enemies within that many metres of a fire lose that many hit points twice a second. */
const FIRE = { radius: 9, damage: 8 };

const falloff = (distance: number, reach: number) => Math.max(0, 1 - distance / reach);

/** Explosions apply at once: hurting the player can set off his ammunition, and so enter `explode` again. */
export class Blasts {
  constructor(private readonly parts: BlastParts) {}

  readonly explode: Explode = (at, radius, damage, target, ammo, contact) => {
    const { ctx, progress, effects, shellEntity, coreEntity, burst } = this.parts;
    // The caller's point may be a scratch vector that the inner explosion writes.
    const point = at.clone();
    effects.impact(point, { id: ammo?.id ?? PLAIN_BLAST.id, color: ammo?.color ?? PLAIN_BLAST.color }, UP);
    ctx.boom(point, radius);
    burst(point, Math.min(LARGEST_FLASH, radius));

    if (typeof target === 'object') target.hit?.(damage, point, contact);
    for (const enemy of progress.creatures) {
      if (enemy === target || !enemy.alive) continue;
      enemy.hit(SPLASH.enemy * damage * falloff(enemy.aimPoint().distanceTo(point), radius + enemy.radius), point);
    }
    if (target !== shellEntity) this.splashMembrane(point, radius, damage);
    if (target !== coreEntity) {
      const share = falloff(coreEntity.pos.distanceTo(point), radius + REACH.enemyDna);
      coreEntity.hit(SPLASH.enemyDna * damage * share, point);
    }
    if (!ammo?.ignorePlayerDamage) {
      const share = falloff(ctx.player.pos.clone().add(UP).distanceTo(point), radius + REACH.player);
      this.parts.damage(SPLASH.player * damage * share, 'ВЗРЫВ НА МЕМБРАНЕ');
    }
    this.pushDebris(point, radius);
  };

  /** A fire zone hurts nothing but the creatures. */
  readonly burn = (position: Vector3): void => {
    for (const enemy of this.parts.progress.creatures) {
      if (enemy.pos.distanceTo(position) < FIRE.radius) enemy.hit(FIRE.damage, position);
    }
  };

  /** It lands on the nearest mark that still stands, whichever half of the cell the blast is beside. */
  private splashMembrane(point: Vector3, radius: number, damage: number): void {
    const { shellEntity } = this.parts;
    const marks = shellEntity.intactSegments().map((segment) => shellEntity.segmentPoint(segment));
    const nearest = leastOf(marks, (mark) => mark.distanceTo(point));
    if (nearest) shellEntity.hit(SPLASH.membrane * damage * falloff(nearest.distanceTo(point), radius), nearest);
  }

  private pushDebris(point: Vector3, radius: number): void {
    const { physics, fragments } = this.parts;
    for (const { body } of fragments.items) {
      if (body && point.distanceTo(body.position) < radius) physics.blast(body, point, radius, radius * PUSH_PER_METRE);
    }
  }
}
