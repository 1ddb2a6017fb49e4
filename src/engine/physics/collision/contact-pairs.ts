import type { Body } from 'cannon-es';
import { PairTable } from './pair-table';

/**
 * A sparse collision matrix. Which bodies touched in a step, keyed by their ids: cannon-es's own record goes by the
 * bodies' places in the world, which shift whenever one is removed, and first contacts then get lost or come twice.
 */
export class ContactPairs {
  private readonly pairs = new PairTable();

  get(a: Body, b: Body): number {
    return this.pairs.get(a.id, b.id) < 0 ? 0 : 1;
  }

  set(a: Body, b: Body): void {
    this.pairs.set(a.id, b.id, 1);
  }

  reset(): void {
    this.pairs.clear();
  }

  /** Part of cannon-es's contract; the number of bodies doesn't matter here. */
  setNumObjects(): void {}
}
