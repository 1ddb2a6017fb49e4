import { type ContactEquation, Quaternion, Vec3 } from 'cannon-es';
import { PairTable } from '../collision/pair-table';
import { grown } from '../grown';

/** A contact that moved less than this over its body since the last step is the same one, m. */
const SAME_PLACE = 0.05;

const place = new Vec3();
const inverse = new Quaternion();

/**
 * Contact cache for warm starting. The impulses of the last step, found again by where on the body they acted. What
 * rests begins with them, so that the few passes of the solver hold up a whole stack.
 */
export class ContactMemory {
  /** First contact of each pair of bodies; those of one pair follow each other. */
  private readonly pairs = new PairTable();
  private count = 0;
  private ids = new Int32Array(2 * 64);
  /** Place on the first body, then the impulse on the second in world axes. */
  private notes = new Float64Array(6 * 64);
  private dt = 1;

  /** Leaves in `out` what the contact carried in the last step; nothing for a new one. */
  recall({ bi, bj, ri }: ContactEquation, dt: number, out: Vec3): boolean {
    const first = this.pairs.get(bi.id, bj.id);
    if (first < 0) return false;
    bi.quaternion.conjugate(inverse);
    inverse.vmult(ri, place);
    let nearest = SAME_PLACE * SAME_PLACE;
    let found = -1;
    for (let at = first; at < this.count && this.ids[2 * at] === bi.id && this.ids[2 * at + 1] === bj.id; at++) {
      const dx = this.notes[6 * at]! - place.x;
      const dy = this.notes[6 * at + 1]! - place.y;
      const dz = this.notes[6 * at + 2]! - place.z;
      const square = dx * dx + dy * dy + dz * dz;
      if (square >= nearest) continue;
      nearest = square;
      found = 6 * at;
    }
    if (found < 0) return false;
    const scale = dt / this.dt;
    out.set(this.notes[found + 3]!, this.notes[found + 4]!, this.notes[found + 5]!);
    out.scale(scale, out);
    return true;
  }

  forget(dt: number): void {
    this.pairs.clear();
    this.count = 0;
    this.dt = dt;
  }

  keep({ bi, bj, ri }: ContactEquation, x: number, y: number, z: number): void {
    const at = this.count++;
    if (2 * this.count > this.ids.length) {
      this.ids = grown(this.ids);
      this.notes = grown(this.notes);
    }
    if (at === 0 || this.ids[2 * at - 2] !== bi.id || this.ids[2 * at - 1] !== bj.id) this.pairs.set(bi.id, bj.id, at);
    this.ids[2 * at] = bi.id;
    this.ids[2 * at + 1] = bj.id;
    bi.quaternion.conjugate(inverse);
    inverse.vmult(ri, place);
    this.notes[6 * at] = place.x;
    this.notes[6 * at + 1] = place.y;
    this.notes[6 * at + 2] = place.z;
    this.notes[6 * at + 3] = x;
    this.notes[6 * at + 4] = y;
    this.notes[6 * at + 5] = z;
  }
}
