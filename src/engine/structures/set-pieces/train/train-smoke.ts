import { type Object3D, Vector3 } from 'three';
import { levelled } from '../../../../math/attitude';
import { beats } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { ParticleOptions, WorldEffects } from '../../../contracts/effects';
import { CHIMNEY } from './train-model';

/** How long a wreck burns, s. */
const BURNING = 25;
/** Per second. */
const FLAMES = 7;
const SPARKS = 12;
const PUFFS = 20;
const STEAM: ParticleOptions = { gr: -0.6, dg: 1.1, grow: 3.4, add: false, fd: 1.4, wd: 1 };

const place = new Vector3();
const drift = new Vector3();

const placeOn = ({ position, quaternion }: Object3D, x: number, y: number, z: number): Vector3 =>
  place.set(x, y, z).applyQuaternion(quaternion).add(position);

/** The engine breathes out twice a second, and the train runs away from under it. */
export function breathe(
  effects: WorldEffects,
  car: Object3D,
  up: Point3,
  velocity: Point3,
  time: number,
  dt: number,
): void {
  if (!beats(time, dt, PUFFS)) return;
  const { x, y, z } = placeOn(car, CHIMNEY.x, CHIMNEY.y, CHIMNEY.z);
  const breath = 0.5 + 0.5 * Math.cos(4 * Math.PI * time);
  const grey = 0.5 + 0.2 * breath;
  const size = 0.6 + 0.5 * breath;
  levelled(drift.copy(velocity), up)
    .multiplyScalar(0.4)
    .addScaledVector(up, 3 + 2 * breath);
  effects.spawnParticle(x, y, z, drift.x, drift.y, drift.z, grey, grey, grey, 0.42, size, 3.2, STEAM);
}

/** Steel on stone: left and right in turn. */
export function strikeSparks(effects: WorldEffects, car: Object3D, time: number, dt: number): void {
  if (!beats(time, dt, SPARKS)) return;
  effects.sparkBurst(placeOn(car, beats(time, dt, SPARKS / 2) ? 2.3 : -2.3, -1.2, 4), false);
}

/** `age` is that of the wreck, s. */
export function burn(effects: WorldEffects, car: Object3D, up: Point3, age: number, dt: number): void {
  if (age > BURNING || !beats(age, dt, FLAMES)) return;
  effects.firePuff(placeOn(car, 0, 1, 0), 1.3);
  effects.smokePuff(place.addScaledVector(up, 1.5), 1.4);
}
