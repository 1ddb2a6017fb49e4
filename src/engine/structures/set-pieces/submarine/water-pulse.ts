import { type Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { levelled } from '../../../../math/attitude';
import type { Point3 } from '../../../../math/vectors';
import type { ArcadeContext } from '../../../contracts/structure-context';
import { scaledUp, waterSignedDistance } from '../kit/places';

export const PULSE_SPEED = 22; // m/s
/** Over or under the water a body still feels the wave, m. */
const HEIGHT = 6;
const SHORE = 1; // m over the water
/** m/s that it gives to what stands in its middle, without cover; and the share of it upwards. */
const PUSH = 3.6;
const LIFT = 0.25;

const away = new Vector3();
const up = new Vector3();
const impulse = new Vec3();

/** A ring of water that runs out from an explosion and pushes each thing that floats or stands at the shore once. */
export class WaterPulse {
  /** m */
  front = 0;
  private readonly centre: Point3;
  /** Share of the wave that gets past all cover. */
  private readonly targets = new Map<Body, number>();

  constructor(
    private readonly ctx: ArcadeContext,
    { x, y, z }: Point3,
    readonly radius = 46,
  ) {
    this.centre = { x, y, z };
    const { physics } = ctx;
    for (const body of physics.world.bodies) {
      const { position, mass } = body;
      if (mass <= 0 || Math.abs(waterSignedDistance(ctx, position)) >= HEIGHT) continue;
      if (!ctx.surface && ctx.ground(position.x, position.z) >= SHORE) continue;
      this.targets.set(body, physics.blastExposure(this.centre, position, { body, extent: 1 }));
    }
  }

  /** False once it has run out. */
  update(dt: number): boolean {
    this.front += PULSE_SPEED * dt;
    const { ctx, centre, front, radius } = this;
    for (const [body, exposure] of this.targets) {
      away.subVectors(body.position, centre);
      scaledUp(ctx, body.position, 1, up);
      const straight = away.length();
      const level = levelled(away, up).length();
      // A planet's water bends away from the level of any one place.
      const distance = ctx.surface ? straight : level;
      if (distance > front || distance > radius) continue;
      this.targets.delete(body);
      if (body.world !== ctx.physics.world) continue;
      away.divideScalar(Math.max(0.1, level)).addScaledVector(up, LIFT);
      away.multiplyScalar(body.mass * PUSH * (1 - distance / radius) * exposure);
      body.wakeUp();
      body.applyImpulse(impulse.set(away.x, away.y, away.z));
    }
    return front < radius;
  }
}
