import type { ParticleOptions } from '../../contracts/effects';
import type { RoundsContext } from './rounds-context';
import type { ShotRecord } from './shot-record';

const INTERVAL = 0.02; // s
const PLAIN_TRACER = 0xffd9a0;

const smoke: ParticleOptions = { gr: -0.25, dg: 0.9, grow: 2.6, add: false, fd: 1.4, wd: 0.6 };
const spark: ParticleOptions = { dg: 2 };

/** Smoke behind every round, and a tracer in the colour of its ammunition, by which players know it from afar. */
export function leaveTrail({ battle, shotEffects }: RoundsContext, shot: ShotRecord, dt: number): void {
  shot.tr -= dt;
  if (shot.tr > 0) return;
  shot.tr = INTERVAL;
  const { p, v, ammo, owner, m } = shot;
  const { effects } = battle;
  const size = ammo?.size ?? 0.42;
  effects.spawnParticle(p.x, p.y, p.z, 0, 0.3, 0, 0.62, 0.62, 0.62, 0.32, 0.5 + size, 0.9, smoke);
  if (owner === 'b') return;
  const colour = ammo?.color ?? PLAIN_TRACER;
  const red = (colour >> 16) / 255;
  const green = ((colour >> 8) & 255) / 255;
  const blue = (colour & 255) / 255;
  effects.spawnParticle(
    p.x,
    p.y,
    p.z,
    0.1 * v.x,
    0.1 * v.y,
    0.1 * v.z,
    red,
    green,
    blue,
    0.95,
    0.6 + size,
    0.16,
    spark,
  );
  if (owner === 'p' && m.userData.shape) shotEffects.trail(shot);
}
