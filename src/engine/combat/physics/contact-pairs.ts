import type { Body } from 'cannon-es';

/**
 * Which bodies touched in a step, keyed by their ids: the engine's own record goes by the bodies' places in the
 * world, which shift whenever one is removed, and first contacts then get lost or come twice.
 */
export class ContactPairs {
  /** Two ids per slot; a slot counts only when it carries the current stamp. */
  private ids = new Int32Array(2 * 1024);
  private stamps = new Int32Array(1024);
  private stamp = 1;
  private count = 0;

  get(a: Body, b: Body): number {
    return this.stamps[this.slotOf(a.id, b.id)] === this.stamp ? 1 : 0;
  }

  set(a: Body, b: Body, touching: boolean | number): void {
    const slot = this.slotOf(a.id, b.id);
    const known = this.stamps[slot] === this.stamp;
    if (known || !touching) return;
    this.ids[2 * slot] = Math.min(a.id, b.id);
    this.ids[2 * slot + 1] = Math.max(a.id, b.id);
    this.stamps[slot] = this.stamp;
    if (++this.count * 2 > this.stamps.length) this.grow();
  }

  reset(): void {
    this.stamp++;
    this.count = 0;
  }

  /** Part of the engine's contract; the number of bodies doesn't matter here. */
  setNumObjects(): void {}

  /** The pair's slot, or the free one where it would go. */
  private slotOf(a: number, b: number): number {
    const low = Math.min(a, b);
    const high = Math.max(a, b);
    const last = this.stamps.length - 1;
    let slot = (Math.imul(low, 73856093) ^ Math.imul(high, 19349663)) & last;
    while (this.stamps[slot] === this.stamp && (this.ids[2 * slot] !== low || this.ids[2 * slot + 1] !== high)) {
      slot = (slot + 1) & last;
    }
    return slot;
  }

  private grow(): void {
    const { ids, stamps, stamp } = this;
    this.ids = new Int32Array(2 * ids.length);
    this.stamps = new Int32Array(2 * stamps.length);
    for (let old = 0; old < stamps.length; old++) {
      if (stamps[old] !== stamp) continue;
      const low = ids[2 * old] as number;
      const high = ids[2 * old + 1] as number;
      const slot = this.slotOf(low, high);
      this.ids[2 * slot] = low;
      this.ids[2 * slot + 1] = high;
      this.stamps[slot] = stamp;
    }
  }
}
