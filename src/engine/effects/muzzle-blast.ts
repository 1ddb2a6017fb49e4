import { Quaternion, Vector3 } from 'three';
import { UP } from '../../math/axes';
import type { GameRandom } from '../../math/random-streams';
import type { ParticleOptions } from '../contracts/effects';
import type { ParticleEmitter } from './particle-emitter';

const spark: ParticleOptions = { dg: 3.4 };
const smoke: ParticleOptions = { dg: 1, grow: 2.4, add: false };
const haze: ParticleOptions = { gr: -0.4, dg: 0.45, grow: 3.2, add: false, fd: 1.8, wd: 1 };

const direction = new Vector3();
const toLevel = new Quaternion();

/** Sparks, smoke and the haze that stays before the player's gun. */
export function muzzleBlast(
  emitter: ParticleEmitter,
  random: Pick<GameRandom, 'range'>,
  mouth: Vector3,
  barrel: Vector3,
): void {
  const { spawn, up } = emitter.at(mouth);
  direction.copy(barrel).applyQuaternion(toLevel.setFromUnitVectors(UP, up).conjugate());
  for (let index = 0; index < 26; index++) {
    const speed = random.range(6, 34);
    const vx = direction.x * speed + random.range(-5, 5);
    const vy = direction.y * speed + random.range(-2, 4);
    const vz = direction.z * speed + random.range(-5, 5);
    const green = random.range(0.6, 0.9);
    const blue = random.range(0.2, 0.4);
    spawn(0, 0, 0, vx, vy, vz, 1, green, blue, 1, random.range(0.8, 2), random.range(0.12, 0.4), spark);
  }
  for (let index = 0; index < 10; index++) {
    const vx = direction.x * random.range(2, 9) + random.range(-3, 3);
    const vy = random.range(0, 3);
    const vz = direction.z * random.range(2, 9) + random.range(-3, 3);
    const size = random.range(1.5, 3);
    spawn(0, 0, 0, vx, vy, vz, 0.6, 0.58, 0.55, 0.4, size, random.range(0.6, 1.4), smoke);
  }
  for (let index = 0; index < 8; index++) {
    const px = random.range(-1, 1);
    const py = random.range(-0.4, 0.7);
    const pz = random.range(-1, 1);
    const vx = direction.x * random.range(1, 7) + random.range(-1.6, 1.6);
    const vy = random.range(0.3, 1.7);
    const vz = direction.z * random.range(1, 7) + random.range(-1.6, 1.6);
    const size = random.range(1.7, 3.4);
    spawn(px, py, pz, vx, vy, vz, 0.5, 0.48, 0.44, 0.34, size, random.range(2.6, 5.5), haze);
  }
}
