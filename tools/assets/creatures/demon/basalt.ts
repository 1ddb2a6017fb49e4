import { lcgRandom } from '../../../../src/math/random-streams.ts';
import { LatticeNoise } from '../../lattice-noise.ts';
import type { Side } from '../kit/armature.ts';
import { type Ball, Flesh } from '../kit/flesh.ts';
import { gradient, type Paint } from '../kit/paint.ts';
import type { Skin } from '../kit/skin.ts';
import { spike } from '../kit/tubes.ts';

export const STONE: Paint = [0.5, 0.52, 0.54, 0.25];
/** Cold crust, without cracks. */
export const CRUST: Paint = [0.26, 0.3, 0.33, 0];
export const HORN: Paint = [0.9, 1, 0.8, 0];
export const MAGMA: Paint = [1, 0.9, 0.4, 1];

export const noise = new LatticeNoise(lcgRandom(3));
export const THORN = gradient(CRUST, CRUST, HORN);

const CELL = 0.009;

export const stone = (paint = STONE): Flesh => new Flesh({ blend: 0.014, paint });

/** Balls and places are written for the left side. */
export function mirrored(side: Side, ...balls: Ball[]): Ball[] {
  return balls.map(([x, y, z, radius]) => [side * x, y, z, radius]);
}

/** Meshes one piece of him. He breaks up where his mesh is not connected, so each piece has a field of its own. */
export function addPiece(skin: Skin, flesh: Flesh, triangles: number, cell = CELL): void {
  const relief = (x: number, y: number, z: number): number =>
    1.3 * cell * (Math.abs(noise.at(x * 13, y * 13, z * 13)) - 0.25);
  skin.flesh(flesh, { cell, triangles, softness: 0.035, relief });
}

/** On the piece added last. */
export function addThorn(skin: Skin, bone: string, side: Side, radius: number, path: number[][], paint = THORN): void {
  spike(skin, { bone, path: path.map(([x, y, z]) => [side * x!, y!, z!]), radius, paint, rooted: true });
}
