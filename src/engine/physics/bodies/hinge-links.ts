import { type Body, HingeConstraint, Vec3, type World } from 'cannon-es';
import { GRAVITY } from '../../../math/ballistics';
import type { BodyHinges, HingeLink } from '../../contracts/physics-host';

/** What the pool keeps besides. */
interface Link extends HingeLink {
  readonly c: HingeConstraint;
  /** Whether the anchor still holds. */
  readonly alive: () => boolean;
  /** s */
  age: number;
  /** In the swinging body's frame. */
  readonly pivotA: Vec3;
  /** The swinging body's up axis in the world. */
  readonly normal0: Vec3;
}

const SHORTEST_AXIS = 0.3; // m
/** A hinge pulls with this many times the swinging body's weight at most, so that it can't fling it. */
const STRENGTH = 6;

const up = new Vec3();
const always = (): boolean => true;

/** A small pool of temporary hinges: what breaks off a structure swings about an edge before it falls free. */
export class HingeLinks implements BodyHinges {
  readonly links: Link[] = [];
  max: number;
  readonly maxAge: number; // s
  readonly breakCos: number;
  readonly breakSpeed: number; // m/s
  created = 0;
  skipped = 0;
  released = 0;

  /** The swinging body may turn away from its first attitude by `breakAngle`, in degrees. */
  constructor(
    private readonly world: World,
    { max = 16, maxAge = 2.5, breakAngle = 45, breakSpeed = 9 } = {},
  ) {
    this.max = max;
    this.maxAge = maxAge;
    this.breakCos = Math.cos((breakAngle * Math.PI) / 180);
    this.breakSpeed = breakSpeed;
  }

  /** Hangs a body on another along the axis a–b, given in the anchor's frame. */
  hinge(dynamic: Body, anchor: Body, a: Vec3, b: Vec3, alive: () => boolean = always): Link | undefined {
    if (this.links.length >= this.max) {
      this.skipped++;
      return undefined;
    }
    if (!alive() || dynamic.world !== this.world || anchor.world !== this.world) return undefined;
    const axis = b.vsub(a);
    if (axis.length() < SHORTEST_AXIS) return undefined;
    axis.normalize();
    const pivot = a.vadd(b).scale(0.5);
    const pivotA = dynamic.pointToLocalFrame(anchor.pointToWorldFrame(pivot));
    const axisA = dynamic.vectorToLocalFrame(anchor.vectorToWorldFrame(axis));
    const c = new HingeConstraint(dynamic, anchor, {
      pivotA,
      axisA,
      pivotB: pivot,
      axisB: axis,
      collideConnected: true,
      maxForce: dynamic.mass * GRAVITY * STRENGTH,
    });
    this.world.addConstraint(c);
    const normal0 = dynamic.vectorToWorldFrame(new Vec3(0, 1, 0));
    const link: Link = { c, dynamic, anchor, alive, age: 0, pivotA, normal0 };
    this.links.push(link);
    this.created++;
    return link;
  }

  /** Ages the links and lets go of those that are worn out. */
  update(dt: number): void {
    for (let index = this.links.length - 1; index >= 0; index--) {
      const link = this.links[index]!;
      link.age += dt;
      if (this.isWorn(link)) this.drop(index);
    }
  }

  drop(index: number): void {
    const link = this.links[index];
    if (!link) return;
    this.world.removeConstraint(link.c);
    link.dynamic.wakeUp();
    this.links.splice(index, 1);
    this.released++;
  }

  dropBody(body: Body): void {
    for (let index = this.links.length - 1; index >= 0; index--) {
      const link = this.links[index]!;
      if (link.dynamic === body || link.anchor === body) this.drop(index);
    }
  }

  clear(): void {
    for (let index = this.links.length - 1; index >= 0; index--) this.drop(index);
  }

  state() {
    const { max, created, skipped, released } = this;
    return { active: this.links.length, max, created, skipped, released };
  }

  private isWorn(link: Link): boolean {
    const { dynamic, anchor } = link;
    if (link.age > this.maxAge || dynamic.world !== this.world || anchor.world !== this.world) return true;
    up.set(0, 1, 0);
    dynamic.quaternion.vmult(up, up);
    return up.dot(link.normal0) < this.breakCos || dynamic.velocity.length() > this.breakSpeed || !link.alive();
  }
}
