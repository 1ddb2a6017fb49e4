import { type Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { clamp } from '../../../../math/scalars';
import type { ArcadeContext } from '../../../contracts/structure-context';
import { groundOf, seaOf } from '../../../ground-frame/ground-of';
import { applyWaterForce } from '../../model/water-force';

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

const place = new Vec3();
const gravity = new Vector3();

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
      body.pointToWorldFrame(float, place);
      const water = seaOf(ctx).water(place);
      if (!water) continue;
      const immersion = clamp((DEPTH - water.signedDistance) / (2 * DEPTH), 0, 1);
      if (immersion === 0) continue;
      const lift = (DISPLACEMENT * groundOf(ctx).gravity(place, gravity).length() * immersion * share) / FLOATS.length;
      const drag = (immersion * body.mass * DRAG) / FLOATS.length;
      applyWaterForce(body, place, water, lift, drag);
    }
  }
}
