import { Vector3 } from 'three';
import type { EntityContact, GameEntity } from '../../../engine/contracts/game-entity';
import { lineThroughEllipsoid } from '../../../math/segments';
import type { PatchPlan } from './flora-plan';
import { CAP, type FloraEntry, FUNGI, upFungus } from './fungus';

interface FloraContact extends EntityContact {
  floraEntry: number;
  floraPart: 'cap' | 'stem';
}

const HP_PER_FUNGUS = 12;
/** The two ellipsoids that rounds meet: middle and half height as shares of the height, radius of the width. */
const SOLIDS = [
  { part: 'cap', middle: CAP.height, half: 0.14, radius: CAP.radius },
  { part: 'stem', middle: 0.29, half: 0.29, radius: 0.065 },
] as const;

const centre = new Vector3();
const axes = new Vector3();

/** A few fungi that stand together, as one target. */
export class FloraPatch implements GameEntity {
  readonly kind = 'cave-flora';
  readonly radius = 19;
  readonly hitR = 19;
  readonly pos: Vector3;
  readonly floor: number;
  readonly entries: readonly FloraEntry[];
  /** How many of them live. */
  living: number;

  constructor(
    readonly id: number,
    { floor, entries }: PatchPlan,
    private readonly onHit: (patch: FloraPatch, damage: number, point: Vector3) => void,
  ) {
    this.pos = floor.clone().setY(floor.y + 4);
    this.floor = floor.y;
    this.entries = entries;
    this.living = entries.length;
  }

  get alive(): boolean {
    return this.living > 0;
  }

  get hp(): number {
    return this.living * HP_PER_FUNGUS;
  }

  hit(damage: number, point = this.pos): void {
    this.onHit(this, damage, point);
  }

  /** Ferns and moss let every round through. */
  segmentContact(a: Vector3, b: Vector3): FloraContact | undefined {
    let first: FloraContact | undefined;
    for (const entry of this.entries) {
      if (!entry.alive || !FUNGI[entry.kind].hasCap) continue;
      for (const { part, middle, half, radius } of SOLIDS) {
        axes.set(radius * entry.width, half * entry.height, radius * entry.width);
        const fraction = segmentEllipsoidFraction(a, b, upFungus(entry, middle, centre), axes);
        if (fraction === undefined || (first && fraction >= first.fraction)) continue;
        first = { point: a.clone().lerp(b, fraction), fraction, floraEntry: entry.id, floraPart: part };
      }
    }
    return first;
  }
}

/** The share of a segment at which it enters an ellipsoid that lies along the axes; 0 from inside. */
function segmentEllipsoidFraction(a: Vector3, b: Vector3, middle: Vector3, semiAxes: Vector3): number | undefined {
  const span = lineThroughEllipsoid(a, b, middle, semiAxes);
  return span && span.enter <= 1 && span.leave >= 0 ? Math.max(0, span.enter) : undefined;
}
