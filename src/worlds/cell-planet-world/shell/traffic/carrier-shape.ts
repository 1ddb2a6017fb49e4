/** A carrier's measures, m. Its origin lies on the deck's top face; x is across, y up and z the way it goes. */

import { Vector3 } from 'three';
import type { Triple } from '../../../../math/vectors';
import { listOf } from '../../../cell-creatures';

/** As x and z. */
export const CARRIER_DECK_OUTLINE: readonly (readonly [number, number])[] = [
  [-6, -12],
  [6, -12],
  [8, -10],
  [8, 10],
  [6, 12],
  [-6, 12],
  [-8, 10],
  [-8, -10],
];
export const DECK_THICKNESS = 1.1;
export const DECK_Y = -DECK_THICKNESS / 2;
export const HULL_Y = -4.8;
export const HULL_RADII: Readonly<Triple> = [7.35, 4.45, 10.7];
/** From the deck down to below the hull. */
export const BELLY_DEPTH = 9.5;
export const CARGO_RADIUS = 2.1;

/** A copy. */
export function deckPlan() {
  return { halfExtents: [8, 0, 12], outline: CARRIER_DECK_OUTLINE.map((corner) => [...corner]) };
}

/** Round the deck's own middle. */
export function carrierDeckPoints(): Vector3[] {
  return CARRIER_DECK_OUTLINE.flatMap(([x, z]) => [new Vector3(x, DECK_Y, z), new Vector3(x, -DECK_Y, z)]);
}

/** Nine rings of sixteen on an ellipsoid with these semi-axes. */
export function carrierHullPoints(a: number, b: number, c: number): Vector3[] {
  return listOf(9 * 16, (index) => {
    const latitude = (Math.floor(index / 16) * Math.PI) / 8;
    const longitude = ((index % 16) * Math.PI) / 8;
    const ring = Math.sin(latitude);
    return new Vector3(ring * Math.cos(longitude) * a, Math.cos(latitude) * b, ring * Math.sin(longitude) * c);
  });
}
