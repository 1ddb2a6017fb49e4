import type { Object3D, Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';
import type { BlastAmmo } from './structure-context';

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

/** Light-weight visuals of a world: nothing in the game depends on them. */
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

/** A round as its trail sees it. */
export interface TrailedRound {
  p: Vector3;
  v: Vector3;
  m: Object3D;
  ammo?: { id: string; color: number };
}

/** Muzzle flash, trail and burst of single rounds; every world has its own. */
export interface ShotEffects {
  muzzle(point: Vector3, direction: Vector3, ammo: { id: string }): void;
  trail(round: TrailedRound): void;
  /** A cluster round opens. */
  open(point: Vector3, velocity: Vector3, ammo: { id: string; color: number }): void;
  impact(point: Vector3, ammo: { id: string; color: number }, direction: Vector3): void;
}

/** Flash, smoke, scorch and crater of an explosion. */
export type ExplosionEffect = (position: Vector3, radius: number, ammo: BlastAmmo) => void;
