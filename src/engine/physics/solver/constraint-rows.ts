import type { Equation, JacobianElement, Mat3, Vec3 } from 'cannon-es';
import { emptyList } from '../../../math/lists';
import { grown } from '../grown';
import { MOTION, type SolverBodies } from './solver-bodies';

/** One body's side of a row: its Jacobian (direction, spin axis), and from `OVER_MASS` on the same over its mass. */
const SIDE = 12;
const OVER_MASS = MOTION;
// A row holds both sides, and then these.
const TARGET_SPEED = 2 * SIDE;
/** 1 / (speed per impulse) */
const EFFECTIVE_MASS = TARGET_SPEED + 1;
const SOFTNESS = TARGET_SPEED + 2;
const LEAST_IMPULSE = TARGET_SPEED + 3;
const MOST_IMPULSE = TARGET_SPEED + 4;
const ROW = TARGET_SPEED + 5;

/**
 * Joint rows of the sequential-impulse solver. The equations of hinges and other links as packed numbers. There are
 * few, so cannon-es works them out itself.
 */
export class ConstraintRows {
  private count = 0;
  private rows = new Float64Array(ROW * 16);
  private bodies = new Int32Array(2 * 16);
  private impulses = new Float64Array(16);
  private readonly equations: Equation[] = [];

  clear(): void {
    this.count = 0;
    emptyList(this.equations);
  }

  add(equation: Equation, a: number, b: number, dt: number): void {
    const at = this.count++;
    if (this.count > this.impulses.length) this.grow();
    const { bi, bj } = equation;
    bi.updateSolveMassProperties();
    bj.updateSolveMassProperties();
    const row = ROW * at;
    this.equations.push(equation);
    this.bodies[2 * at] = a;
    this.bodies[2 * at + 1] = b;
    this.impulses[at] = 0;
    // Every kind of equation takes the time step alone here, whatever the base class declares.
    this.rows[row + TARGET_SPEED] = (equation as unknown as { computeB(dt: number): number }).computeB(dt);
    this.rows[row + EFFECTIVE_MASS] = 1 / equation.computeC();
    this.rows[row + SOFTNESS] = equation.eps;
    // Limits are forces. cannon-es's own solver takes them for impulses, and a hinge that may carry six times its body's
    // weight then drags it through walls.
    this.rows[row + LEAST_IMPULSE] = equation.minForce * dt;
    this.rows[row + MOST_IMPULSE] = equation.maxForce * dt;
    this.fill(row, equation.jacobianElementA, a === 0 ? 0 : bi.invMassSolve, bi.invInertiaWorldSolve);
    this.fill(row + SIDE, equation.jacobianElementB, b === 0 ? 0 : bj.invMassSolve, bj.invInertiaWorldSolve);
  }

  relax({ change }: SolverBodies): void {
    const { rows, impulses, bodies } = this;
    for (let at = 0; at < this.count; at++) {
      const row = ROW * at;
      const a = MOTION * bodies[2 * at]!;
      const b = MOTION * bodies[2 * at + 1]!;
      let speed = 0;
      for (let axis = 0; axis < MOTION; axis++) {
        speed += rows[row + axis]! * change[a + axis]!;
        speed += rows[row + SIDE + axis]! * change[b + axis]!;
      }
      const before = impulses[at]!;
      const wanted = rows[row + TARGET_SPEED]! - speed - rows[row + SOFTNESS]! * before;
      const free = before + wanted * rows[row + EFFECTIVE_MASS]!;
      const impulse = Math.min(Math.max(free, rows[row + LEAST_IMPULSE]!), rows[row + MOST_IMPULSE]!);
      impulses[at] = impulse;
      const added = impulse - before;
      for (let axis = 0; axis < MOTION; axis++) {
        change[a + axis] = change[a + axis]! + rows[row + OVER_MASS + axis]! * added;
        change[b + axis] = change[b + axis]! + rows[row + SIDE + OVER_MASS + axis]! * added;
      }
    }
  }

  report(dt: number): void {
    for (let at = 0; at < this.count; at++) {
      this.equations[at]!.multiplier = this.impulses[at]! / dt;
    }
  }

  private fill(at: number, { spatial, rotational }: JacobianElement, invMass: number, invInertia: Mat3): void {
    const { rows } = this;
    this.write(at, spatial, 1);
    this.write(at + 3, rotational, 1);
    this.write(at + OVER_MASS, spatial, invMass);
    const { x, y, z } = rotational;
    const e = invInertia.elements;
    for (let axis = 0; axis < 3; axis++) {
      const spin = e[3 * axis]! * x + e[3 * axis + 1]! * y + e[3 * axis + 2]! * z;
      rows[at + OVER_MASS + 3 + axis] = invMass === 0 ? 0 : spin;
    }
  }

  private write(at: number, { x, y, z }: Vec3, scale: number): void {
    this.rows[at] = x * scale;
    this.rows[at + 1] = y * scale;
    this.rows[at + 2] = z * scale;
  }

  private grow(): void {
    this.rows = grown(this.rows);
    this.bodies = grown(this.bodies);
    this.impulses = grown(this.impulses);
  }
}
