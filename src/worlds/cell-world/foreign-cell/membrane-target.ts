/*
 * Treats the foreign cell's envelope as an ellipsoid for contact and as two segments for damage.
 * The contact test gives the point where a path crosses it; the hit carries that point into the
 * cell's own coordinates, where the sign of its height picks the segment that pays. Both segments
 * keep their hit points in the shared progress, and once both are at 0 the envelope reports no
 * contact, so paths run on to what lies inside.
 */
import { Vector3 } from 'three';
import type { EntityContact, GameEntity } from '../../../engine/contracts/game-entity';
import { lineThroughEllipsoid } from '../../../math/segments';
import { type Point3, toTriple } from '../../../math/vectors';
import type { MembraneSegment } from '../progress';
import type { CellSite } from '../site';
import { markPlace } from '../view/foreign-cell-look';

/** Where a segment first crosses an ellipsoid that lies along the axes; from inside, where it leaves. */
export function segmentEllipsoidHit(a: Vector3, b: Vector3, centre: Point3, radii: Vector3): EntityContact | undefined {
  const span = lineThroughEllipsoid(a, b, centre, radii);
  if (!span) return undefined;
  // Both are fractions of the way from a to b. With enter −0.2 and leave 0.4 the path starts
  // inside, so 0.4 counts; with enter 1.3 the ellipsoid lies beyond b and there is no hit.
  const fraction = span.enter >= 0 ? span.enter : span.leave;
  return fraction >= 0 && fraction <= 1 ? { fraction, point: a.clone().lerp(b, fraction) } : undefined;
}

/** The foreign cell's envelope. A hit on its lower half goes to the lower golden mark, one on its upper to the upper. */
export class MembraneTarget implements GameEntity {
  readonly id = 'cell-membrane';
  readonly kind = 'cell-membrane';
  readonly radius = 22;
  readonly contactRadius = 22;
  readonly hitR = 22;
  readonly pos: Vector3;

  constructor(private readonly site: Pick<CellSite, 'ctx' | 'progress' | 'view' | 'event' | 'burst'>) {
    // This is the group's own vector, not a copy: it follows the cell, and writing to it would
    // move the cell.
    this.pos = site.view.enemy.group.position;
  }

  get alive(): boolean {
    return this.site.progress.membraneRemaining() > 0;
  }

  get hp(): number {
    return this.site.progress.membrane.segments.reduce((sum, { hp }) => sum + hp, 0);
  }

  intactSegments(): MembraneSegment[] {
    return this.site.progress.membrane.segments.filter(({ hp }) => hp > 0);
  }

  /** The middle of its golden mark, in the world. */
  segmentPoint(segment?: MembraneSegment): Vector3 {
    return new Vector3(...markPlace(segment?.side ?? -1)).applyMatrix4(this.site.view.enemy.group.matrixWorld);
  }

  /**
   * The lower segment comes first in the list, so it is aimed at until it is pierced. With none
   * intact, segmentPoint falls back to the lower mark.
   */
  aimPoint(): Vector3 {
    return this.segmentPoint(this.intactSegments()[0]);
  }

  segmentContact(from: Vector3, to: Vector3): EntityContact | undefined {
    return this.alive ? segmentEllipsoidHit(from, to, this.pos, this.site.view.enemy.bodyScale) : undefined;
  }

  hit(amount: number, point: Vector3): void {
    const { ctx, progress, view, event, burst } = this.site;
    if (!this.alive || !(amount > 0)) return;
    // worldToLocal overwrites its argument, hence the clone: the event and the burst still need
    // the world point. A height of exactly 0 counts as upper.
    const isLower = view.enemy.group.worldToLocal(point.clone()).y < 0;
    const segment = progress.membrane.segments[isLower ? 0 : 1]!;
    if (segment.hp <= 0) {
      ctx.message('ЭТА ОБЛАСТЬ УЖЕ ПРОБИТА. ПОПАДИ ВО ВТОРУЮ ЗОЛОТУЮ МЕТКУ.');
      return;
    }
    // What a segment can't absorb is lost, not passed to the other one: 60 against 40 left takes
    // 40.
    const damage = Math.min(amount, segment.hp);
    segment.hp -= damage;
    event({ type: 'membrane-hit', target: segment.id, damage, position: toTriple(point) });
    if (segment.hp > 0) return;
    burst(point, 5);
    ctx.message(
      this.alive ? 'ПЕРВЫЙ УЧАСТОК ПРОБИТ. ОСТАЛСЯ ВТОРОЙ.' : 'ОБОЛОЧКА ВСКРЫТА. ЦЕЛЬ — СПИРАЛЬ ВНУТРИ ЯДРА.',
    );
  }
}
