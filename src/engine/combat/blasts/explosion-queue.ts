import type { Point3 } from '../../../math/vectors';
import { isFinitePoint } from '../../../math/vectors';
import type { BlastAmmo } from '../../contracts/structure-context';

export interface ExplosionRecord {
  pos: Point3;
  /** m */
  R: number;
  /** Hit points at the centre. */
  dmg: number;
  /** Factor on the push. */
  pw: number;
  ammo: BlastAmmo;
}

const isAmount = (value: number): boolean => Number.isFinite(value) && value >= 0;

/**
 * Applies explosions at once and in the order of their arrival. What explodes while one is applied waits its turn in
 * the same drain.
 */
export class ExplosionQueue {
  /** Most records that wait at one time. */
  readonly limit: number = 64;
  /** Most records that one drain handles: a runaway chain ends there. */
  readonly chainLimit: number = 128;
  readonly onError: (error: unknown, record: ExplosionRecord) => void = () => {};
  readonly pending: ExplosionRecord[] = [];
  busy = false;
  processed = 0;
  failures = 0;
  dropped = 0;

  constructor(
    private readonly process: (record: ExplosionRecord) => void,
    options: Partial<Pick<ExplosionQueue, 'limit' | 'chainLimit' | 'onError'>> = {},
  ) {
    Object.assign(this, options);
  }

  /** False when the record is refused. */
  enqueue(record: ExplosionRecord): boolean {
    if (!isValid(record) || this.pending.length >= this.limit) {
      this.dropped++;
      return false;
    }
    this.pending.push(record);
    if (!this.busy) this.drain();
    return true;
  }

  state() {
    const { busy, pending, processed, failures, dropped, limit, chainLimit } = this;
    return { busy, queued: pending.length, processed, failures, dropped, limit, chainLimit };
  }

  private drain(): void {
    this.busy = true;
    try {
      for (let taken = 0; taken < this.chainLimit; taken++) {
        const record = this.pending.shift();
        if (!record) return;
        this.apply(record);
      }
      this.dropped += this.pending.length;
      this.pending.length = 0;
    } finally {
      this.busy = false;
    }
  }

  private apply(record: ExplosionRecord): void {
    this.processed++;
    try {
      this.process(record);
    } catch (error) {
      this.failures++;
      try {
        this.onError(error, record);
      } catch {
        // Whoever writes failures down must not stop the explosions behind this one.
      }
    }
  }
}

function isValid({ pos, R, dmg, pw }: ExplosionRecord): boolean {
  return isFinitePoint(pos) && isAmount(R) && R > 0 && isAmount(dmg) && isAmount(pw);
}
