/** A hash table. Numbers kept for pairs of ids, in any order of the two; clearing it costs nothing. */
export class PairTable {
  /** Both ids and the number. */
  private slots = new Int32Array(3 * 1024);
  /** A slot counts only when it carries the current stamp. */
  private stamps = new Int32Array(1024);
  private stamp = 1;
  private count = 0;

  /** −1 for a pair that isn't there. */
  get(a: number, b: number): number {
    const slot = this.slotOf(Math.min(a, b), Math.max(a, b));
    return this.stamps[slot] === this.stamp ? this.slots[3 * slot + 2]! : -1;
  }

  set(a: number, b: number, value: number): void {
    const low = Math.min(a, b);
    const high = Math.max(a, b);
    const slot = this.slotOf(low, high);
    this.slots[3 * slot + 2] = value;
    if (this.stamps[slot] === this.stamp) return;
    this.slots[3 * slot] = low;
    this.slots[3 * slot + 1] = high;
    this.stamps[slot] = this.stamp;
    if (++this.count * 2 > this.stamps.length) this.grow();
  }

  clear(): void {
    this.stamp++;
    this.count = 0;
  }

  /** The pair's slot, or the free one where it would go. */
  private slotOf(low: number, high: number): number {
    const last = this.stamps.length - 1;
    let slot = (Math.imul(low, 73856093) ^ Math.imul(high, 19349663)) & last;
    while (this.stamps[slot] === this.stamp && (this.slots[3 * slot] !== low || this.slots[3 * slot + 1] !== high)) {
      slot = (slot + 1) & last;
    }
    return slot;
  }

  private grow(): void {
    const { slots, stamps, stamp } = this;
    this.slots = new Int32Array(2 * slots.length);
    this.stamps = new Int32Array(2 * stamps.length);
    this.count = 0;
    for (let old = 0; old < stamps.length; old++) {
      if (stamps[old] === stamp) {
        this.set(slots[3 * old]!, slots[3 * old + 1]!, slots[3 * old + 2]!);
      }
    }
  }
}
