import { type Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { copyPoint } from '../../../math/vectors';
import type { LocalWater } from '../../contracts/ground-frame';
import { pointVelocity } from '../../physics/queries/point-velocity';

const sum = new Vector3();
const lever = new Vec3();
const force = new Vec3();

/** The water at one place of a hull: its lift in N, and its drag in N per m/s through it. */
export function applyWaterForce(body: Body, place: Vec3, water: LocalWater, lift: number, drag: number): void {
  pointVelocity(body, place, sum).sub(water.velocity).multiplyScalar(-drag).addScaledVector(water.normal, lift);
  place.vsub(body.position, lever);
  body.applyForce(copyPoint(sum, force), lever);
}
