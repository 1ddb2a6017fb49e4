import type { Point3 } from '../../math/vectors';

export interface ParticleOptions {
  /** Gravity, m/s²; negative rises. */
  gr?: number;
  /** Drag per second. */
  dg?: number;
  grow?: number;
  /** Additive blending; true when absent. */
  add?: boolean;
  /** Exponent of the fading. */
  fd?: number;
  /** How strongly the wind carries it. */
  wd?: number;
}

/** Light-weight pictures of a world: nothing in the game depends on them. */
export interface WorldEffects {
  spawnParticle(
    x: number,
    y: number,
    z: number,
    vx: number,
    vy: number,
    vz: number,
    r: number,
    g: number,
    b: number,
    a: number,
    size: number,
    life: number,
    options?: ParticleOptions,
  ): void;
  smokePuff(position: Point3, size: number): void;
  firePuff(position: Point3, size: number): void;
  sparkBurst(position: Point3, big?: boolean): void;
  spawnShockRing(position: Point3, radius: number, seconds: number, colour?: number): void;
  addShake(amount: number): void;
  addScorch(position: Point3, size: number): void;
  stampTrack(x: number, z: number, yaw: number, deep: boolean, enemy?: boolean): void;
}
