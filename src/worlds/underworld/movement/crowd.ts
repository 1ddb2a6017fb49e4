import { Vector3 } from 'three';
import { flatLength } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { NavigationHost } from './cave-navigation';
import type { CrowdMember, Walker } from './walker';

export type Space = { readonly allowed: true } | { allowed: false; actor: number; distance: number; gap: number };

const ALLOWED: Space = { allowed: true };
const RESERVATION_TIME = 0.2; // s
/** Creatures farther apart in height are on different decks, m. */
export const SAME_LEVEL = 5;
/** Kept free between two walkers, and round a landing; m. */
export const WALKING_GAP = 0.8;
const LANDING_GAP = 1.2;

/** Keeps walkers from stepping into one another. */
export class Crowd {
  private readonly reservations = new WeakMap<Walker, { point: Vector3; until: number }>();

  constructor(private readonly host: NavigationHost) {}

  reserve(walker: Walker, point: Readonly<Point3>): void {
    const held = this.reservations.get(walker) ?? { point: new Vector3(), until: 0 };
    held.point.copy(point);
    held.until = this.host.clock() + RESERVATION_TIME;
    this.reservations.set(walker, held);
  }

  /** Whether a point has room for the walker; one that is too near to another already may always step away. */
  space(walker: Walker, point: Readonly<Point3>, landing: boolean): Space {
    for (const other of this.host.creatures) {
      if (other === walker || !other.alive || other.species.flies) continue;
      const taken = this.placeOf(other, landing);
      if (Math.abs(taken.y - point.y) > SAME_LEVEL) continue;
      const gap = walker.radius + other.radius + (landing ? LANDING_GAP : WALKING_GAP);
      const distance = flatLength(point.x - taken.x, point.z - taken.z);
      if (distance >= gap) continue;
      const isLeaving = !landing && distance > flatLength(walker.pos.x - taken.x, walker.pos.z - taken.z) + 0.005;
      if (!isLeaving) return { allowed: false, actor: other.index, distance, gap };
    }
    return ALLOWED;
  }

  private placeOf(other: CrowdMember, landing: boolean): Readonly<Point3> {
    const isLeaping = other.behavior === 'windup' || other.behavior === 'lunge';
    if (landing && isLeaping && other.attackTarget) return other.attackTarget;
    const held = this.reservations.get(other);
    return held && held.until >= this.host.clock() ? held.point : other.pos;
  }
}
