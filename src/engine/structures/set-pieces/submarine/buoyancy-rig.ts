import { type Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { GRAVITY } from '../../../../math/ballistics';
import { clamp } from '../../../../math/scalars';
import type { ArcadeContext } from '../../../contracts/structure-context';
import { pointVelocity } from '../../../physics/queries/point-velocity';
import { scaledUp, waterSignedDistance } from '../kit/flat-or-sphere';

/** The hull floats on four points of its frame, m. */
const FLOATS = [-1.35, 1.35].flatMap((x) => [-4, 4].map((z) => new Vec3(x, 0, z)));
/** Water that the whole hull displaces: about twice its weight, m³ × kg/m³. */
const DISPLACEMENT = 10.8 * 1000;
/** From this far over the water to this far under it a float gains its lift, m. */
const DEPTH = 0.65;
/** Share of the lift that a hull full of water keeps. */
const FLOODED = 0.12;
/** A hull that was built under water doesn't jump out of it, s. */
const RISE = 1.4;
const DRAG = 3.8; // per second

const lever = new Vec3();
const place = new Vec3();
const force = new Vec3();
const velocity = new Vec3();
const up = new Vector3();

/** Lets a body float. */
export class BuoyancyRig {
  private time = 0;

  constructor(
    private readonly ctx: ArcadeContext,
    readonly body: Body,
  ) {}

  /** Before the physics step. */
  preStep(dt: number, isFlooded: boolean): void {
    this.time += dt;
    const { ctx, body } = this;
    const share = isFlooded ? FLOODED : clamp(this.time / RISE, 0, 1);
    for (const float of FLOATS) {
      body.quaternion.vmult(float, lever);
      body.position.vadd(lever, place);
      const immersion = clamp((DEPTH - waterSignedDistance(ctx, place)) / (2 * DEPTH), 0, 1);
      if (immersion === 0) continue;
      const lift = (DISPLACEMENT * GRAVITY * immersion * share) / FLOATS.length;
      const drag = (immersion * body.mass * DRAG) / FLOATS.length;
      scaledUp(ctx, place, lift, up);
      pointVelocity(body, place, velocity).scale(-drag, force);
      force.set(force.x + up.x, force.y + up.y, force.z + up.z);
      body.applyForce(force, lever);
    }
  }
}
