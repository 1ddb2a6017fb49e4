import { Vector3 } from 'three';
import { fromLevel } from '../../math/attitude';
import type { Point3 } from '../../math/vectors';
import type { WorldEffects } from '../contracts/effects';
import type { GroundFrame } from '../contracts/ground-frame';

const place = new Vector3();
const velocity = new Vector3();

/** Spawns particles whose offsets and velocities are written for "+y is up", wherever on a world it stands. */
export class ParticleEmitter {
  readonly up = new Vector3();
  private readonly origin = new Vector3();

  constructor(
    private readonly effects: Pick<WorldEffects, 'spawnParticle'>,
    private readonly ground: Pick<GroundFrame, 'up'>,
  ) {}

  at(origin: Point3): this {
    this.ground.up(this.origin.copy(origin), this.up);
    return this;
  }

  /** As `spawnParticle`, but the place is an offset from the emitter's. */
  readonly spawn: WorldEffects['spawnParticle'] = (dx, dy, dz, vx, vy, vz, r, g, b, a, size, life, options) => {
    const { x, y, z } = fromLevel(this.up, dx, dy, dz, place).add(this.origin);
    fromLevel(this.up, vx, vy, vz, velocity);
    this.effects.spawnParticle(x, y, z, velocity.x, velocity.y, velocity.z, r, g, b, a, size, life, options);
  };
}
