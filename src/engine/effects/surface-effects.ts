/*
 * Turns the game's calls for smoke, fire, sparks, rings, shaking and ground marks into work for
 * the particle system, the plumes, the ring pool and the optional markings. Puffs and bursts draw
 * their numbers from the random stream first and then spawn through one shared emitter. Time
 * reaches the parts by two separate calls, one for the rings and one for the rest, and a world
 * needs both.
 */
import type { Object3D } from 'three';
import type { GameRandom } from '../../math/random-streams';
import type { Point3 } from '../../math/vectors';
import type { ViewState } from '../contracts/control-state';
import type { ParticleOptions, WorldEffects } from '../contracts/effects';
import type { GroundFrame } from '../contracts/ground-frame';
import { ParticleEmitter } from './particle-emitter';
import { ParticleSystem } from './particle-system';
import type { Plumes } from './plumes';
import { ShockRings } from './shock-rings';

/** Tracks and scorched spots on the ground. */
interface GroundMarkings {
  scorch(position: Point3, size: number): void;
  stamp(x: number, z: number, yaw: number, deep?: boolean, enemy?: boolean): void;
  update(dt: number): void;
}

/**
 * The parts stay the caller's own objects: `view.shake` is changed in place, and `random` moves on
 * with each puff or burst.
 */
export interface SurfaceEffectsParts {
  scene: Object3D;
  ground: GroundFrame;
  random: Pick<GameRandom, 'range'>;
  view: Pick<ViewState, 'shake'>;
  marks?: GroundMarkings;
  plumes: Pick<Plumes, 'flames' | 'update'>;
  /** Grass and plants that a track presses down. */
  press?(x: number, z: number): void;
}

const STRONGEST_SHAKE = 2.6;

const smoke: ParticleOptions = { gr: -0.45, dg: 0.32, grow: 3.6, add: false, fd: 1.9, wd: 1 };
const fire: ParticleOptions = { gr: -4, dg: 1.4 };
const spark: ParticleOptions = { gr: 28, dg: 0.5 };
const dust: ParticleOptions = { gr: -0.4, grow: 2, add: false };

/** A world's light-weight visuals. The flat map's draw from the game's random stream: never call those at start-up. */
export class SurfaceEffects implements WorldEffects {
  readonly particles: ParticleSystem;
  readonly spawnParticle: WorldEffects['spawnParticle'];
  readonly emitter: ParticleEmitter;
  private readonly rings: ShockRings;

  constructor(private readonly parts: SurfaceEffectsParts) {
    this.particles = new ParticleSystem(parts.scene, parts.ground);
    // Handed on without its object, so `spawn` has to work without `this`.
    this.spawnParticle = this.particles.spawn;
    // The emitter gets this object half built: the particles and `spawnParticle` are set by now,
    // the rings are not.
    this.emitter = new ParticleEmitter(this, parts.ground);
    this.rings = new ShockRings(parts.scene, parts.ground);
  }

  smokePuff(position: Point3, size: number): void {
    const { random } = this.parts;
    // Each draw moves the shared stream on, so their order and number are part of the result:
    // eight for a smoke puff. Swapping two lines would change this puff, and dropping one would
    // change whatever draws next.
    const px = random.range(-size, size);
    const pz = random.range(-size, size);
    const vx = random.range(-1, 1);
    const vy = random.range(1.3, 3.4);
    const vz = random.range(-1, 1);
    const grey = random.range(0.14, 0.34);
    const grown = size * random.range(1.3, 2.6);
    const life = random.range(4.5, 10);
    // The grey is tinted slightly warm: 0.2 becomes 0.2, 0.19 and 0.18. The puff starts at the
    // height of `position`, spread only sideways.
    this.emitter.at(position).spawn(px, 0, pz, vx, vy, vz, grey, 0.95 * grey, 0.9 * grey, 0.46, grown, life, smoke);
  }

  firePuff(position: Point3, size: number): void {
    const { random, plumes } = this.parts;
    plumes.flames(position, size);
    const px = random.range(-size, size);
    const py = random.range(0, size);
    const pz = random.range(-size, size);
    const vx = random.range(-1, 1);
    const vy = random.range(2, 5);
    const vz = random.range(-1, 1);
    const green = random.range(0.5, 0.8);
    const grown = size * random.range(0.8, 1.6);
    // The lifetime is drawn within the call, but still as the last number, because all others are
    // drawn above.
    this.emitter.at(position).spawn(px, py, pz, vx, vy, vz, 1, green, 0.15, 0.9, grown, random.range(0.25, 0.6), fire);
  }

  sparkBurst(position: Point3, big = true): void {
    const { random } = this.parts;
    const { spawn } = this.emitter.at(position);
    // Seven draws for each spark and five for each of the five dust specks below: a big burst
    // takes 16 × 7 + 25 = 137 numbers, a small one 88.
    for (let count = big ? 16 : 9; count > 0; count--) {
      const angle = random.range(0, 2 * Math.PI);
      const speed = random.range(5, 22);
      const rise = random.range(3, 16);
      const green = random.range(0.65, 0.95);
      const blue = random.range(0.18, 0.35);
      const size = random.range(0.35, 0.8);
      const life = random.range(0.18, 0.55);
      const [vx, vz] = [speed * Math.cos(angle), speed * Math.sin(angle)];
      spawn(0, 0, 0, vx, rise, vz, 1, green, blue, 1, size, life, spark);
    }
    for (let count = 5; count > 0; count--) {
      const vx = random.range(-2, 2);
      const vy = random.range(0.5, 3);
      const vz = random.range(-2, 2);
      const size = random.range(0.5, 1.1);
      spawn(0, 0, 0, vx, vy, vz, 0.2, 0.19, 0.17, 0.45, size, random.range(0.6, 1.2), dust);
    }
  }

  spawnShockRing(position: Point3, radius: number, seconds: number, colour?: number): void {
    // Without a colour, `undefined` goes through and the ring falls back to its own default.
    this.rings.spawn(position, radius, seconds, colour);
  }

  addShake(amount: number): void {
    const { view } = this.parts;
    // Shakes add up only as far as the cap: 2 and 1 more give 2.6.
    view.shake = Math.min(STRONGEST_SHAKE, view.shake + amount);
  }

  addScorch(position: Point3, size: number): void {
    this.parts.marks?.scorch(position, size);
  }

  stampTrack(x: number, z: number, yaw: number, deep: boolean, enemy = false): void {
    // Markings and pressing are optional apart from each other, so a world without markings can
    // still have its plants pressed down.
    this.parts.marks?.stamp(x, z, yaw, deep, enemy);
    this.parts.press?.(x, z);
  }

  /** One step of everything but the rings, which come later in the flat step. */
  update(dt: number): void {
    this.particles.update(dt);
    this.parts.plumes.update(dt);
    this.parts.marks?.update(dt);
  }

  /**
   * Without this call, rings would stay in sight at the size they had when spawned.
   */
  updateRings(dt: number): void {
    this.rings.update(dt);
  }
}
