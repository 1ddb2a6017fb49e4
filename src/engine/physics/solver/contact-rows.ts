import { type ContactEquation, Vec3 } from 'cannon-es';
import { emptyList } from '../../../math/lists';
import { clamp } from '../../../math/scalars';
import { grown } from '../grown';
import { ContactMemory } from './contact-memory';
import type { SolverBodies } from './solver-bodies';

declare module 'cannon-es' {
  interface ContactEquation {
    /** Largest friction impulse of the contact, N·s; absent: it slides freely. */
    slip?: number;
  }
}

/** Share of its load that a contact carries sideways before it slides. */
const GRIP = 0.6;
/** A deeper overlap is pushed apart no faster than this one, so that nothing is flung out of the ground, m. */
const DEEPEST_PUSH = 0.15;
/** Overlap that nobody sees and that is left alone, so that what rests doesn't tremble, m. */
const SLACK = 0.005;
/** Slower touches don't bounce, m/s. */
const SLOWEST_BOUNCE = 0.6;

/**
 * Numbers of one direction of a contact: the direction (0–2), the lever arms of both bodies crossed with it (3–5 and
 * 6–8), the spin that a unit impulse gives them (9–11 and 12–14), the speed wanted (15), 1 / (speed per impulse) (16).
 */
const ROW = 17;
/** The normal and two directions along the surface. */
const CONTACT = 3 * ROW;

const direction = new Vec3();
const across = new Vec3();
const carried = new Vec3();
const slide = new Vec3();
const drift = new Vec3();

/** All contacts of a step as packed numbers, and the impulses found for them so far. */
export class ContactRows {
  private count = 0;
  private rows = new Float64Array(CONTACT * 64);
  private bodies = new Int32Array(2 * 64);
  /** Along the normal, and along the surface. */
  private impulses = new Float64Array(3 * 64);
  private slips = new Float64Array(64);
  private softness = new Float64Array(64);
  private readonly contacts: ContactEquation[] = [];
  private readonly memory = new ContactMemory();

  clear(): void {
    this.count = 0;
    emptyList(this.contacts);
  }

  add(contact: ContactEquation, a: number, b: number, slots: SolverBodies, dt: number): void {
    const at = this.count++;
    if (this.count > this.slips.length) this.grow();
    this.contacts.push(contact);
    this.bodies[2 * at] = a;
    this.bodies[2 * at + 1] = b;
    this.impulses.fill(0, 3 * at, 3 * at + 3);
    this.slips[at] = contact.slip ?? 0;
    this.softness[at] = contact.eps;
    approach(contact, a, b, slots);
    direction.copy(contact.ni);
    this.fill(CONTACT * at, contact, a, b, slots);
    this.fillNormal(CONTACT * at, contact, dt);
    const hasFriction = this.slips[at] !== 0;
    if (hasFriction) {
      // Any two directions across the normal will do, as friction is limited as a vector.
      contact.ni.tangents(direction, across);
      direction.normalize();
      across.normalize();
      this.fill(CONTACT * at + ROW, contact, a, b, slots);
      direction.copy(across);
      this.fill(CONTACT * at + 2 * ROW, contact, a, b, slots);
    }
    if (this.memory.recall(contact, dt, carried)) this.begin(at, hasFriction ? 3 : 1, a, b, slots);
  }

  /** Starts from what the contact carried in the last step. */
  private begin(at: number, sides: number, a: number, b: number, { mass, change }: SolverBodies): void {
    const { rows } = this;
    for (let side = 0; side < sides; side++) {
      const row = CONTACT * at + side * ROW;
      const along = carried.x * rows[row]! + carried.y * rows[row + 1]! + carried.z * rows[row + 2]!;
      const impulse = side === 0 ? Math.max(0, along) : along;
      this.impulses[3 * at + side] = impulse;
      for (let axis = 0; axis < 3; axis++) {
        const push = rows[row + axis]! * impulse;
        change[6 * a + axis] = change[6 * a + axis]! - push * mass[7 * a]!;
        change[6 * b + axis] = change[6 * b + axis]! + push * mass[7 * b]!;
        change[6 * a + 3 + axis] = change[6 * a + 3 + axis]! - rows[row + 9 + axis]! * impulse;
        change[6 * b + 3 + axis] = change[6 * b + 3 + axis]! + rows[row + 12 + axis]! * impulse;
      }
    }
  }

  /** One pass over all contacts: each takes the impulse that its bodies' present motion asks for. */
  relax(slots: SolverBodies): void {
    const { rows, bodies, impulses, slips, softness } = this;
    const { mass, change } = slots;
    for (let at = 0; at < this.count; at++) {
      const slotA = bodies[2 * at]!;
      const slotB = bodies[2 * at + 1]!;
      const a = 6 * slotA;
      const b = 6 * slotB;
      const massA = mass[7 * slotA]!;
      const massB = mass[7 * slotB]!;
      let vax = change[a]!;
      let vay = change[a + 1]!;
      let vaz = change[a + 2]!;
      let wax = change[a + 3]!;
      let way = change[a + 4]!;
      let waz = change[a + 5]!;
      let vbx = change[b]!;
      let vby = change[b + 1]!;
      let vbz = change[b + 2]!;
      let wbx = change[b + 3]!;
      let wby = change[b + 4]!;
      let wbz = change[b + 5]!;
      const soft = softness[at]!;
      const load = impulses[3 * at]!;
      const limit = Math.min(slips[at]!, GRIP * load);
      // Friction first, so that the last word is that nothing sinks in.
      for (let side = slips[at] === 0 ? 0 : 2; side >= 0; side--) {
        const row = CONTACT * at + side * ROW;
        const dx = rows[row]!;
        const dy = rows[row + 1]!;
        const dz = rows[row + 2]!;
        const speed =
          dx * (vbx - vax) +
          dy * (vby - vay) +
          dz * (vbz - vaz) +
          rows[row + 6]! * wbx +
          rows[row + 7]! * wby +
          rows[row + 8]! * wbz -
          rows[row + 3]! * wax -
          rows[row + 4]! * way -
          rows[row + 5]! * waz;
        const before = impulses[3 * at + side]!;
        let impulse = before + (rows[row + 15]! - speed - soft * before) * rows[row + 16]!;
        if (side === 0) {
          if (impulse < 0) impulse = 0;
        } else {
          const other = impulses[3 * at + 3 - side]!;
          const square = impulse * impulse + other * other;
          if (square > limit * limit) impulse *= limit / Math.sqrt(square);
        }
        impulses[3 * at + side] = impulse;
        const added = impulse - before;
        vax -= dx * massA * added;
        vay -= dy * massA * added;
        vaz -= dz * massA * added;
        wax -= rows[row + 9]! * added;
        way -= rows[row + 10]! * added;
        waz -= rows[row + 11]! * added;
        vbx += dx * massB * added;
        vby += dy * massB * added;
        vbz += dz * massB * added;
        wbx += rows[row + 12]! * added;
        wby += rows[row + 13]! * added;
        wbz += rows[row + 14]! * added;
      }
      change[a] = vax;
      change[a + 1] = vay;
      change[a + 2] = vaz;
      change[a + 3] = wax;
      change[a + 4] = way;
      change[a + 5] = waz;
      change[b] = vbx;
      change[b + 1] = vby;
      change[b + 2] = vbz;
      change[b + 3] = wbx;
      change[b + 4] = wby;
      change[b + 5] = wbz;
    }
  }

  /** Leaves the force along the normal on each contact, for whoever reads them, and remembers it for the next step. */
  report(dt: number): void {
    const { rows, impulses, contacts, memory } = this;
    memory.forget(dt);
    for (let at = 0; at < this.count; at++) {
      const contact = contacts[at]!;
      carried.setZero();
      for (let side = 0; side < 3; side++) {
        const row = CONTACT * at + side * ROW;
        const impulse = impulses[3 * at + side]!;
        if (impulse === 0) continue;
        carried.x += rows[row]! * impulse;
        carried.y += rows[row + 1]! * impulse;
        carried.z += rows[row + 2]! * impulse;
      }
      contact.multiplier = impulses[3 * at]! / dt;
      memory.keep(contact, carried.x, carried.y, carried.z);
    }
  }

  /** The row for `direction`. Numbers go through fixed places, as the engine would put each argument on the heap. */
  private fill(row: number, { ri, rj, eps }: ContactEquation, a: number, b: number, slots: SolverBodies): void {
    const { rows } = this;
    const { x: dx, y: dy, z: dz } = direction;
    rows[row] = dx;
    rows[row + 1] = dy;
    rows[row + 2] = dz;
    rows[row + 3] = ri.y * dz - ri.z * dy;
    rows[row + 4] = ri.z * dx - ri.x * dz;
    rows[row + 5] = ri.x * dy - ri.y * dx;
    rows[row + 6] = rj.y * dz - rj.z * dy;
    rows[row + 7] = rj.z * dx - rj.x * dz;
    rows[row + 8] = rj.x * dy - rj.y * dx;
    rows[row + 15] = -(dx * drift.x + dy * drift.y + dz * drift.z);
    rows[row + 16] = eps;
    this.spin(row, row + 3, 7 * a, slots);
    this.spin(row, row + 6, 7 * b, slots);
    rows[row + 16] = 1 / rows[row + 16]!;
  }

  /** Adds to the speed wanted along the normal: out of an overlap, no faster across a gap than it takes to touch. */
  private fillNormal(row: number, { ri, rj, bi, bj, ni, a, restitution }: ContactEquation, dt: number): void {
    const gap =
      ni.x * (bj.position.x + rj.x - bi.position.x - ri.x) +
      ni.y * (bj.position.y + rj.y - bi.position.y - ri.y) +
      ni.z * (bj.position.z + rj.z - bi.position.z - ri.z);
    const closing = ni.dot(slide);
    let more = gap > 0 ? gap / dt : clamp(gap + SLACK, -DEEPEST_PUSH, 0) * a;
    if (closing < -SLOWEST_BOUNCE) more += restitution * closing;
    this.rows[row + 15] = this.rows[row + 15]! - more;
  }

  /** The spin that a unit impulse gives one body, and the speed that it gives the body's own point of contact. */
  private spin(row: number, lever: number, body: number, { mass }: SolverBodies): void {
    const { rows } = this;
    const x = rows[lever]!;
    const y = rows[lever + 1]!;
    const z = rows[lever + 2]!;
    const xy = mass[body + 2]!;
    const xz = mass[body + 3]!;
    const yz = mass[body + 5]!;
    const sx = mass[body + 1]! * x + xy * y + xz * z;
    const sy = xy * x + mass[body + 4]! * y + yz * z;
    const sz = xz * x + yz * y + mass[body + 6]! * z;
    rows[lever + 6] = sx;
    rows[lever + 7] = sy;
    rows[lever + 8] = sz;
    rows[row + 16] = rows[row + 16]! + mass[body]! + x * sx + y * sy + z * sz;
  }

  private grow(): void {
    this.rows = grown(this.rows);
    this.impulses = grown(this.impulses);
    this.slips = grown(this.slips);
    this.softness = grown(this.softness);
    this.bodies = grown(this.bodies);
  }
}

/**
 * How fast B's point of a contact moves past that of A: `slide` as the step begins, `drift` as far as the contact has to
 * stop it, with what the gathered forces are about to add.
 */
function approach({ ri, rj, b: share }: ContactEquation, a: number, b: number, { velocity, push }: SolverBodies): void {
  motionBetween(velocity, 6 * a, 6 * b, ri, rj, slide);
  motionBetween(push, 6 * a, 6 * b, ri, rj, drift);
  drift.addScaledVector(share, slide, drift);
}

function motionBetween(motion: Float64Array, a: number, b: number, ri: Vec3, rj: Vec3, out: Vec3): void {
  const ax = motion[a + 3]!;
  const ay = motion[a + 4]!;
  const az = motion[a + 5]!;
  const bx = motion[b + 3]!;
  const by = motion[b + 4]!;
  const bz = motion[b + 5]!;
  out.x = motion[b]! - motion[a]! + by * rj.z - bz * rj.y - ay * ri.z + az * ri.y;
  out.y = motion[b + 1]! - motion[a + 1]! + bz * rj.x - bx * rj.z - az * ri.x + ax * ri.z;
  out.z = motion[b + 2]! - motion[a + 2]! + bx * rj.y - by * rj.x - ax * ri.y + ay * ri.x;
}
