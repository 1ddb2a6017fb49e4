import { Body, type Vec3, type World } from 'cannon-es';
import { emptyList } from '../../../math/lists';
import { grown } from '../grown';

/** Numbers per body: inverse mass and the six of the symmetric inverse inertia in the world. */
export const MASS = 7;
/** Linear, then angular. */
export const MOTION = 6;
/** The slot of all that can't be moved: the ground, walls, kinematic and sleeping bodies. */
export const IMMOVABLE = 0;

/** The bodies that the solver may move, on typed arrays, so that its inner loops touch nothing but numbers. */
export class SolverBodies {
  mass = new Float64Array(MASS * 64);
  /** Velocity at the start of the step. */
  velocity = new Float64Array(MOTION * 64);
  /** What the gathered forces will add in this step. */
  push = new Float64Array(MOTION * 64);
  /** What the solver adds. */
  change = new Float64Array(MOTION * 64);
  private slots = new Int32Array(64);
  private readonly bodies: Body[] = [];
  private world: World | undefined;

  begin(world: World): void {
    const count = world.bodies.length;
    this.world = world;
    if (this.slots.length < count) this.slots = new Int32Array(2 * count);
    else this.slots.fill(0, 0, count);
    emptyList(this.bodies);
  }

  slotOf(body: Body, dt: number): number {
    // A link may hold on to a body that has left, and whose place another one has taken.
    if (body.world !== this.world) return IMMOVABLE;
    const known = this.slots[body.index];
    if (known) return known;
    if (body.invMass === 0 || body.type !== Body.DYNAMIC || body.sleepState === Body.SLEEPING) {
      return this.immovable(body);
    }
    const slot = this.bodies.push(body);
    this.slots[body.index] = slot;
    if (MOTION * (slot + 1) > this.change.length) this.grow();
    this.load(body, slot, dt);
    return slot;
  }

  /** Adds the solver's result to the bodies. */
  apply(): void {
    for (let index = 0; index < this.bodies.length; index++) {
      const { velocity, angularVelocity, linearFactor, angularFactor } = this.bodies[index]!;
      const at = MOTION * (index + 1);
      velocity.x += this.change[at]! * linearFactor.x;
      velocity.y += this.change[at + 1]! * linearFactor.y;
      velocity.z += this.change[at + 2]! * linearFactor.z;
      angularVelocity.x += this.change[at + 3]! * angularFactor.x;
      angularVelocity.y += this.change[at + 4]! * angularFactor.y;
      angularVelocity.z += this.change[at + 5]! * angularFactor.z;
    }
  }

  /** A kinematic body can't be moved, but what it touches feels its motion: it gets a slot without any mass. */
  private immovable(body: Body): number {
    if (body.type !== Body.KINEMATIC || isZero(body.velocity, body.angularVelocity)) return IMMOVABLE;
    const slot = this.bodies.push(body);
    this.slots[body.index] = slot;
    if (MOTION * (slot + 1) > this.change.length) this.grow();
    this.mass.fill(0, MASS * slot, MASS * (slot + 1));
    this.push.fill(0, MOTION * slot, MOTION * (slot + 1));
    this.change.fill(0, MOTION * slot, MOTION * (slot + 1));
    this.loadVelocity(body, MOTION * slot);
    return slot;
  }

  private load(body: Body, slot: number, dt: number): void {
    const inertia = body.invInertiaWorld.elements as number[];
    const { force, torque, invMass } = body;
    const at = MASS * slot;
    const xx = inertia[0]!;
    const xy = inertia[1]!;
    const xz = inertia[2]!;
    const yy = inertia[4]!;
    const yz = inertia[5]!;
    const zz = inertia[8]!;
    this.mass[at] = invMass;
    this.mass[at + 1] = xx;
    this.mass[at + 2] = xy;
    this.mass[at + 3] = xz;
    this.mass[at + 4] = yy;
    this.mass[at + 5] = yz;
    this.mass[at + 6] = zz;
    const moving = MOTION * slot;
    this.loadVelocity(body, moving);
    this.push[moving] = force.x * invMass * dt;
    this.push[moving + 1] = force.y * invMass * dt;
    this.push[moving + 2] = force.z * invMass * dt;
    this.push[moving + 3] = (xx * torque.x + xy * torque.y + xz * torque.z) * dt;
    this.push[moving + 4] = (xy * torque.x + yy * torque.y + yz * torque.z) * dt;
    this.push[moving + 5] = (xz * torque.x + yz * torque.y + zz * torque.z) * dt;
    this.change.fill(0, moving, moving + MOTION);
  }

  private loadVelocity({ velocity, angularVelocity }: Body, at: number): void {
    this.velocity[at] = velocity.x;
    this.velocity[at + 1] = velocity.y;
    this.velocity[at + 2] = velocity.z;
    this.velocity[at + 3] = angularVelocity.x;
    this.velocity[at + 4] = angularVelocity.y;
    this.velocity[at + 5] = angularVelocity.z;
  }

  private grow(): void {
    this.mass = grown(this.mass);
    this.velocity = grown(this.velocity);
    this.push = grown(this.push);
    this.change = grown(this.change);
  }
}

function isZero(a: Vec3, b: Vec3): boolean {
  return a.x === 0 && a.y === 0 && a.z === 0 && b.x === 0 && b.y === 0 && b.z === 0;
}
