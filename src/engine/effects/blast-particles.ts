/*
 * Throws out the loose particles of one blast, in numbers and speeds that grow with its radius.
 * The returned function moves the emitter to the blast, then runs the four bursts, which spawn
 * relative to that place. They share one random source, so changing the order or number of draws
 * changes every later value from it.
 */
import { colourFractions } from '../../math/colours';
import type { GameRandom } from '../../math/random-streams';
import { clamp } from '../../math/scalars';
import type { Point3 } from '../../math/vectors';
import type { ParticleOptions } from '../contracts/effects';
import type { BlastAmmo } from '../contracts/structure-context';
import type { ParticleEmitter } from './particle-emitter';

const FIRE = 0xffaa45;
/** Blasts higher than this leave the ground alone, m. */
export const GROUND_REACH = 4;

const spark: ParticleOptions = { gr: 9, dg: 1.9 };
const smoke: ParticleOptions = { gr: -1.1, dg: 0.4, grow: 3.4, add: false, fd: 1.9, wd: 1 };
const ember: ParticleOptions = { gr: 22, dg: 0.3 };
const dust: ParticleOptions = { gr: 24, dg: 0.15, add: false };

export type BlastParticles = (position: Point3, radius: number, ammo: BlastAmmo, isNearGround: boolean) => void;

/** The sparks, smoke, embers and dirt that fly out of a fireball. */
export function createBlastParticles(emitter: ParticleEmitter, random: Pick<GameRandom, 'range'>): BlastParticles {
  // Called without its emitter from here on, so `spawn` must not rely on `this`.
  const { spawn } = emitter;
  const fullTurn = (): number => random.range(0, 2 * Math.PI);

  const sparks = (count: number, R: number, colour: number): void => {
    const [red, green, blue] = colourFractions(colour);
    for (let index = 0; index < count; index++) {
      const angle = fullTurn();
      const rise = random.range(-0.3, 1);
      const speed = random.range(3, 2.4 * R);
      // `rise` is the vertical part of a unit direction and this the level rest: a rise of 0.6 at
      // speed 10 gives 8 sideways and, after the flattening by 0.9, 5.4 upwards. Drawing `rise`
      // evenly spreads the directions evenly over the sphere.
      const flat = Math.sqrt(1 - rise * rise) * speed;
      const size = R * random.range(0.3, 0.65);
      const [vx, vz] = [flat * Math.cos(angle), flat * Math.sin(angle)];
      spawn(0, 0, 0, vx, 0.9 * rise * speed, vz, red, green, blue, 1, size, random.range(0.22, 0.65), spark);
    }
  };

  /** Rounds bring smoke of their own, so that theirs is thinner. */
  const clouds = (count: number, R: number, ofRound: boolean): void => {
    for (let index = 0; index < count; index++) {
      const angle = fullTurn();
      const speed = random.range(1, 0.9 * R);
      // One grey for all three channels, with green and blue slightly lowered at the spawn to give
      // a warm tint.
      const grey = random.range(0.24, 0.42);
      const py = random.range(0, 0.4 * R);
      const vy = random.range(1, 6);
      const size = R * (ofRound ? random.range(0.2, 0.5) : random.range(0.5, 1.1));
      const life = random.range(3.5, 9);
      const opacity = ofRound ? 0.25 : 0.55;
      const [vx, vz] = [speed * Math.cos(angle), speed * Math.sin(angle)];
      spawn(0, py, 0, vx, vy, vz, grey, 0.96 * grey, 0.92 * grey, opacity, size, life, smoke);
    }
  };

  const embers = (count: number, R: number): void => {
    for (let index = 0; index < count; index++) {
      const angle = fullTurn();
      const rise = random.range(-1, 1);
      const speed = random.range(1.5 * R, 4 * R);
      const flat = Math.sqrt(1 - rise * rise) * speed;
      const [vx, vz] = [flat * Math.cos(angle), flat * Math.sin(angle)];
      // The absolute value folds the lower half of the sphere onto the upper, so no ember starts
      // downwards.
      spawn(0, 0, 0, vx, Math.abs(rise) * speed, vz, 1, 0.85, 0.5, 1, 0.7, random.range(0.3, 0.9), ember);
    }
  };

  const dirt = (count: number, R: number): void => {
    for (let index = 0; index < count; index++) {
      const angle = fullTurn();
      const speed = random.range(4, 1.6 * R);
      // Drawn apart from the level speed: at a radius of 5, dirt leaves at 4 to 8 sideways and 6
      // to 10 upwards.
      const vy = random.range(6, 2 * R);
      const size = random.range(0.4, 1.1);
      const [vx, vz] = [speed * Math.cos(angle), speed * Math.sin(angle)];
      spawn(0, 0, 0, vx, vy, vz, 0.42, 0.35, 0.24, 0.9, size, random.range(0.6, 1.5), dust);
    }
  };

  return (position, R, { id, color = FIRE }, isNearGround) => {
    // A radius up to 5 gives 12, one from 27 gives 64. A radius of 10 gives 24 sparks, 12 embers,
    // 15 bits of dirt near the ground, and 4 clouds for a round with an `id` or 17 without.
    const count = clamp(Math.floor(2.4 * R), 12, 64);
    // Must come before the bursts: their offsets start from zero and would otherwise count from
    // the place set last.
    emitter.at(position);
    sparks(count, R, color);
    clouds(Math.ceil(count * (id ? 0.16 : 0.7)), R, id !== undefined);
    embers(Math.ceil(0.5 * count), R);
    if (isNearGround) dirt(Math.ceil(0.6 * count), R);
  };
}
