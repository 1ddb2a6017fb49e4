import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';

/** The sea is a little clear, and craters dip below it: only a ball this much smaller hides for certain, m. */
const CLEAR_DEPTH = 6;

/** What the planet itself hides from an eye. A camera's frustum takes in the far side too. */
export class Horizon {
  private readonly eye = new Vector3();
  /** From the eye to the planet's edge, m. */
  private toEdge = Number.POSITIVE_INFINITY;

  constructor(private readonly planet: { readonly radius: number; readonly center: Vector3 }) {}

  lookFrom(eye: Point3): void {
    this.eye.copy(eye);
    this.toEdge = this.tangent(this.planet.center.distanceTo(eye));
  }

  /** Whether nothing can be seen within `reach` of a point; `top` is its greatest distance from the planet's centre. */
  hides(point: Point3, reach: number, top = this.planet.center.distanceTo(point) + reach): boolean {
    return this.eye.distanceTo(point) - reach > this.toEdge + this.tangent(top);
  }

  private tangent(fromCentre: number): number {
    return Math.sqrt(Math.max(0, fromCentre ** 2 - (this.planet.radius - CLEAR_DEPTH) ** 2));
  }
}
