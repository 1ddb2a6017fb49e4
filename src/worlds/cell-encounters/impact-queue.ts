/** A hit that waits for its creature's next update. */
export interface Impact {
  /** Before any multiplier. */
  readonly damage: number;
  readonly weak: boolean;
}

/** A hit of so much staggers a macrophage wherever it lands. */
export const HEAVY_HIT = 100;
const WEAK_FACTOR = 1.8;
const WEAK_FACTOR_IN_RECOVERY = 2;

/** Hit points that an impact takes from a creature in this phase. */
export function impactDamage({ damage, weak }: Impact, phase: string): number {
  if (!weak) return damage;
  return damage * (phase === 'recover' ? WEAK_FACTOR_IN_RECOVERY : WEAK_FACTOR);
}

/** Hits arrive from inside other loops, so they are only noted there and applied later, in their order. */
export class ImpactQueue<Queued extends Impact> {
  private waiting: Queued[] = [];

  constructor(
    private readonly owner: { readonly alive: boolean },
    private readonly apply: (impact: Queued) => void,
  ) {}

  get length(): number {
    return this.waiting.length;
  }

  /** Ask before making a record: the dead take no hit, and nobody takes one that is no positive number. */
  accepts(damage: number): boolean {
    return this.owner.alive && Number.isFinite(damage) && damage > 0;
  }

  push(impact: Queued): void {
    this.waiting.push(impact);
  }

  /** What follows the fatal hit is dropped; what arrives meanwhile waits for the next call. False when none waited. */
  flush(): boolean {
    const due = this.waiting;
    if (due.length === 0) return false;
    this.waiting = [];
    for (const impact of due) if (this.owner.alive) this.apply(impact);
    return true;
  }
}
