import { type ContactEquation, Vec3 } from 'cannon-es';
import { emptyList } from '../../../math/lists';
import { clamp } from '../../../math/scalars';
import { grown } from '../grown';
import { ContactMemory } from './contact-memory';
import { IMMOVABLE, MASS, MOTION, type SolverBodies } from './solver-bodies';

declare module 'cannon-es' {
  interface ContactEquation {
    /** Share of its load that the contact carries sideways before it slides; absent: it slides freely. */
    friction?: number;
    /** Largest friction impulse whatever the load, N·s. */
    slip?: number;
  }
}

/**
 * How far a contact gives way, in units of its bodies' inverse masses. One stiffness for all would let a rock of 400 t
 * sink through the ground, and would be too hard for the few passes to settle a stack of light ones.
 */
const SOFTNESS = { least: 0.15, most: 1 };
/** A deeper overlap is pushed apart no faster than this one, so that nothing is flung out of the ground, m. */
const DEEPEST_PUSH = 0.15;
/** Overlap that nobody sees and that is left alone, so that what rests doesn't tremble, m. */
const SLACK = 0.005;
/** Slower touches don't bounce, m/s. */
const SLOWEST_BOUNCE = 0.6;

// One row is one direction of a contact. It begins with that direction; these are the offsets of the rest.
/** Each body's lever arm crossed with the direction. */
const LEVER_A = 3;
const LEVER_B = 6;
/** The spin that a unit impulse gives each body. */
const SPIN_A = 9;
const SPIN_B = 12;
const TARGET_SPEED = 15;
/** 1 / (speed per impulse) */
const EFFECTIVE_MASS = 16;
const ROW = 17;
/** The normal and two directions along the surface. */
const CONTACT = 3 * ROW;

const direction = new Vec3();
const across = new Vec3();
const carried = new Vec3();
const slide = new Vec3();
const drift = new Vec3();

/** The contacts of a step for the sequential-impulse solver: packed rows, accumulated impulses, Coulomb friction. */
export class ContactRows {
  private count = 0;
  private rows = new Float64Array(CONTACT * 64);
  private bodies = new Int32Array(2 * 64);
  /** Along the normal, and along the surface. */
  private impulses = new Float64Array(3 * 64);
  private slips = new Float64Array(64);
  private frictions = new Float64Array(64);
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
    this.impulses[3 * at] = this.impulses[3 * at + 1] = this.impulses[3 * at + 2] = 0;
    this.frictions[at] = contact.friction ?? 0;
    this.slips[at] = contact.friction ? (contact.slip ?? Infinity) : 0;
    approach(contact, a, b, slots);
    const perMass = slots.mass[MASS * a]! + slots.mass[MASS * b]!;
    // A soft contact would swallow the rebound.
    const least = contact.ni.dot(slide) < -SLOWEST_BOUNCE ? 0 : SOFTNESS.least * perMass;
    this.softness[at] = perMass > 0 ? clamp(contact.eps, least, SOFTNESS.most * perMass) : contact.eps;
    direction.copy(contact.ni);
    this.fill(at, 0, contact, a, b, slots);
    this.fillNormal(CONTACT * at, contact, dt);
    const hasFriction = this.slips[at] !== 0;
    if (hasFriction) {
      // Any two directions across the normal will do, as friction is limited as a vector.
      contact.ni.tangents(direction, across);
      direction.normalize();
      across.normalize();
      this.fill(at, 1, contact, a, b, slots);
      direction.copy(across);
      this.fill(at, 2, contact, a, b, slots);
    }
    if (this.memory.recall(contact, dt, carried)) this.warmStart(at, hasFriction ? 3 : 1, a, b, slots);
  }

  /** Starts from what the contact carried in the last step. */
  private warmStart(at: number, sides: number, a: number, b: number, slots: SolverBodies): void {
    const { rows } = this;
    for (let side = 0; side < sides; side++) {
      const row = CONTACT * at + side * ROW;
      const along = carried.x * rows[row]! + carried.y * rows[row + 1]! + carried.z * rows[row + 2]!;
      this.impulses[3 * at + side] = side === 0 ? Math.max(0, along) : along;
      this.push(at, side, a, -1, slots);
      if (b !== IMMOVABLE) this.push(at, side, b, 1, slots);
    }
  }

  /** Gives one body its share of a row's impulse: `sign` is −1 for A and 1 for B. */
  private push(at: number, side: number, slot: number, sign: -1 | 1, { mass, change }: SolverBodies): void {
    const { rows } = this;
    const row = CONTACT * at + side * ROW;
    const spin = row + (sign < 0 ? SPIN_A : SPIN_B);
    const impulse = sign * this.impulses[3 * at + side]!;
    const perMass = mass[MASS * slot]!;
    const body = MOTION * slot;
    change[body]! += rows[row]! * impulse * perMass;
    change[body + 1]! += rows[row + 1]! * impulse * perMass;
    change[body + 2]! += rows[row + 2]! * impulse * perMass;
    change[body + 3]! += rows[spin]! * impulse;
    change[body + 4]! += rows[spin + 1]! * impulse;
    change[body + 5]! += rows[spin + 2]! * impulse;
  }

  /** One pass over all contacts: each takes the impulse that its bodies' present motion asks for. */
  relax(slots: SolverBodies): void {
    const { rows, bodies, impulses, slips, frictions, softness } = this;
    const { mass, change } = slots;
    for (let at = 0; at < this.count; at++) {
      const slotA = bodies[2 * at]!;
      const slotB = bodies[2 * at + 1]!;
      const a = MOTION * slotA;
      const b = MOTION * slotB;
      const massA = mass[MASS * slotA]!;
      const massB = mass[MASS * slotB]!;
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
      // Most contacts are with the ground, which is B: its half of every sum is nothing.
      const movesB = slotB !== IMMOVABLE;
      const load = impulses[3 * at]!;
      const limit = Math.min(slips[at]!, frictions[at]! * load);
      // Friction first, so that the last word is that nothing sinks in.
      for (let side = slips[at] === 0 ? 0 : 2; side >= 0; side--) {
        const row = CONTACT * at + side * ROW;
        const dx = rows[row]!;
        const dy = rows[row + 1]!;
        const dz = rows[row + 2]!;
        let speed = dx * (vbx - vax) + dy * (vby - vay) + dz * (vbz - vaz);
        if (movesB)
          speed = speed + rows[row + LEVER_B]! * wbx + rows[row + LEVER_B + 1]! * wby + rows[row + LEVER_B + 2]! * wbz;
        speed = speed - rows[row + LEVER_A]! * wax - rows[row + LEVER_A + 1]! * way - rows[row + LEVER_A + 2]! * waz;
        const before = impulses[3 * at + side]!;
        // Only the normal row is soft: soft friction would creep.
        const give = side === 0 ? softness[at]! * before : 0;
        let impulse = before + (rows[row + TARGET_SPEED]! - speed - give) * rows[row + EFFECTIVE_MASS]!;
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
        wax -= rows[row + SPIN_A]! * added;
        way -= rows[row + SPIN_A + 1]! * added;
        waz -= rows[row + SPIN_A + 2]! * added;
        if (!movesB) continue;
        vbx += dx * massB * added;
        vby += dy * massB * added;
        vbz += dz * massB * added;
        wbx += rows[row + SPIN_B]! * added;
        wby += rows[row + SPIN_B + 1]! * added;
        wbz += rows[row + SPIN_B + 2]! * added;
      }
      change[a] = vax;
      change[a + 1] = vay;
      change[a + 2] = vaz;
      change[a + 3] = wax;
      change[a + 4] = way;
      change[a + 5] = waz;
      if (!movesB) continue;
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

  /** The row for `direction`. Numbers go through fixed places, as V8 would put each argument on the heap. */
  private fill(at: number, side: number, { ri, rj }: ContactEquation, a: number, b: number, slots: SolverBodies): void {
    const { rows } = this;
    const row = CONTACT * at + side * ROW;
    const { x: dx, y: dy, z: dz } = direction;
    rows[row] = dx;
    rows[row + 1] = dy;
    rows[row + 2] = dz;
    rows[row + LEVER_A] = ri.y * dz - ri.z * dy;
    rows[row + LEVER_A + 1] = ri.z * dx - ri.x * dz;
    rows[row + LEVER_A + 2] = ri.x * dy - ri.y * dx;
    rows[row + TARGET_SPEED] = -(dx * drift.x + dy * drift.y + dz * drift.z);
    rows[row + EFFECTIVE_MASS] = side === 0 ? this.softness[at]! : 0;
    this.spin(row, row + LEVER_A, MASS * a, slots);
    if (b !== IMMOVABLE) {
      rows[row + LEVER_B] = rj.y * dz - rj.z * dy;
      rows[row + LEVER_B + 1] = rj.z * dx - rj.x * dz;
      rows[row + LEVER_B + 2] = rj.x * dy - rj.y * dx;
      this.spin(row, row + LEVER_B, MASS * b, slots);
    }
    rows[row + EFFECTIVE_MASS] = rows[row + EFFECTIVE_MASS]! > 0 ? 1 / rows[row + EFFECTIVE_MASS]! : 0;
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
    this.rows[row + TARGET_SPEED] = this.rows[row + TARGET_SPEED]! - more;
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
    const spin = lever + SPIN_A - LEVER_A;
    rows[spin] = sx;
    rows[spin + 1] = sy;
    rows[spin + 2] = sz;
    rows[row + EFFECTIVE_MASS] = rows[row + EFFECTIVE_MASS]! + mass[body]! + x * sx + y * sy + z * sz;
  }

  private grow(): void {
    this.rows = grown(this.rows);
    this.impulses = grown(this.impulses);
    this.slips = grown(this.slips);
    this.frictions = grown(this.frictions);
    this.softness = grown(this.softness);
    this.bodies = grown(this.bodies);
  }
}

/**
 * How fast B's point of a contact moves past that of A: `slide` as the step begins, `drift` as far as the contact has to
 * stop it, with what the gathered forces are about to add.
 */
function approach({ ri, rj, b: share }: ContactEquation, a: number, b: number, { velocity, push }: SolverBodies): void {
  motionBetween(velocity, MOTION * a, MOTION * b, ri, rj, slide);
  motionBetween(push, MOTION * a, MOTION * b, ri, rj, drift);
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
