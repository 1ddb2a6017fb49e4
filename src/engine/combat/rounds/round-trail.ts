import { Vector3 } from 'three';
import type { ParticleOptions, WorldEffects } from '../../contracts/effects';
import type { ShotRecord } from './shot-record';

const INTERVAL = 0.02; // s
const PLAIN_TRACER = 0xffd9a0;
const PLAIN_SIZE = 0.42;

const smoke: ParticleOptions = { gr: -0.25, dg: 0.9, grow: 2.6, add: false, fd: 1.4, wd: 0.6 };
/** Shrinks to a point, so that the tracer ends in a tip. */
const spark: ParticleOptions = { dg: 0, grow: -0.9 };
/** Sparks of one emission, spread over the way flown since the last one: together they are a streak. */
const STREAK = 6;
/** Pellets and charges come in swarms: dots will do. */
const SMALL_STREAK = 2;

/** Solid, since added light would be lost against the sky. */
const flame: ParticleOptions = { gr: -6, dg: 0, grow: -0.85, add: false };

const tail = new Vector3();

/**
 * Smoke behind every round, and a tracer in the colour of its ammunition, by which players know it from afar. True in
 * the steps in which some was due.
 */
export function leaveTrail(effects: Pick<WorldEffects, 'spawnParticle'>, shot: ShotRecord, dt: number): boolean {
  shot.tr -= dt;
  if (shot.tr > 0) return false;
  shot.tr = INTERVAL;
  const { p, v, ammo, owner, m } = shot;
  const size = ammo?.size ?? PLAIN_SIZE;
  const { x, y, z } = tail
    .copy(v)
    .setLength(-0.5 * (m.userData.shape?.length ?? 1))
    .add(p);
  if (shot.burns) {
    effects.spawnParticle(x, y, z, 0, 1, 0, 0.2, 0.17, 0.16, 0.4, 2.2, 1.1, smoke);
    for (let tongue = 0; tongue < SMALL_STREAK; tongue++) {
      const back = -(INTERVAL + dt) * (tongue / SMALL_STREAK);
      effects.spawnParticle(x + v.x * back, y + v.y * back, z + v.z * back, 0, 0, 0, 1, 0.3, 0.02, 0.9, 7, 0.4, flame);
    }
    effects.spawnParticle(x, y, z, v.x, v.y, v.z, 1, 0.75, 0.2, 1, 6, 0.1, flame);
    return true;
  }
  effects.spawnParticle(x, y, z, 0, 0.3, 0, 0.62, 0.62, 0.62, 0.32, 0.15 + size, 0.9, smoke);
  if (owner === 'b') return true;
  const colour = ammo?.color ?? PLAIN_TRACER;
  const red = (colour >> 16) / 255;
  const green = ((colour >> 8) & 255) / 255;
  const blue = (colour & 255) / 255;
  const sparks = ammo?.internal || (ammo?.pellets ?? 1) > 1 ? SMALL_STREAK : STREAK;
  for (let index = 0; index < sparks; index++) {
    const back = -(INTERVAL + dt) * (index / sparks);
    effects.spawnParticle(
      x + v.x * back,
      y + v.y * back,
      z + v.z * back,
      0,
      0,
      0,
      red,
      green,
      blue,
      0.9,
      0.2 + 0.5 * size,
      0.16,
      spark,
    );
  }
  return true;
}
