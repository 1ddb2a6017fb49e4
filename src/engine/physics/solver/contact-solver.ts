import { ContactEquation, Solver, type World } from 'cannon-es';
import { ConstraintRows } from './constraint-rows';
import { ContactRows } from './contact-rows';
import { SolverBodies } from './solver-bodies';

/**
 * Sequential-impulse solver (projected Gauss-Seidel) with warm starting. Finds the impulses that keep bodies apart and
 * hinges together, in a fixed number of passes. It solves cannon-es's own equations, but on packed numbers, and lets
 * friction grow with the load: cannon-es's friction knows no load, so that whatever brushes a wall sticks to it.
 */
export class ContactSolver extends Solver {
  private readonly slots = new SolverBodies();
  private readonly contacts = new ContactRows();
  private readonly constraints = new ConstraintRows();

  constructor(public iterations = 8) {
    super();
  }

  override solve(dt: number, world: World): number {
    const { equations, slots, contacts, constraints } = this;
    if (equations.length === 0) return 0;
    slots.begin(world);
    contacts.clear();
    constraints.clear();
    for (let index = 0; index < equations.length; index++) {
      const equation = equations[index]!;
      const a = slots.slotOf(equation.bi, dt);
      const b = slots.slotOf(equation.bj, dt);
      // Links hold their pivots with contact equations that may also pull.
      if (equation instanceof ContactEquation && equation.minForce === 0) contacts.add(equation, a, b, slots, dt);
      else constraints.add(equation, a, b, dt);
    }
    for (let pass = 0; pass < this.iterations; pass++) {
      constraints.relax(slots);
      contacts.relax(slots);
    }
    slots.apply();
    contacts.report(dt);
    constraints.report(dt);
    return this.iterations;
  }
}
