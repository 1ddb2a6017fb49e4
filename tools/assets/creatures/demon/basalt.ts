import { Vector3 } from 'three';
import { lcgRandom } from '../../../../src/math/random-streams.ts';
import { lerp } from '../../../../src/math/scalars.ts';
import type { Triple } from '../../../../src/math/vectors.ts';
import { LatticeNoise } from '../../lattice-noise.ts';
import type { Side } from '../kit/armature.ts';
import { type Ball, Flesh } from '../kit/flesh.ts';
import { gradient, type Paint } from '../kit/paint.ts';
import type { Skin } from '../kit/skin.ts';
import { spike } from '../kit/tubes.ts';

export const STONE: Paint = [0.72, 0.76, 0.76, 0.25];
/** Cold crust, without cracks. */
export const CRUST: Paint = [0.36, 0.42, 0.44, 0];
export const HORN: Paint = [0.9, 1, 0.8, 0];
/** The tips of horns and claws glow like iron in the forge. */
export const RED_HOT: Paint = [0.9, 0.7, 0.3, 0.8];
export const MAGMA: Paint = [1, 0.9, 0.4, 1];

export const noise = new LatticeNoise(lcgRandom(3));
const THORN = gradient(CRUST, CRUST, HORN);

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

/** A ring of stone splinters round a limb, like a goat's matted hair. `lean` is where their tips point, `arc` in turns. */
export function addShag(
  skin: Skin,
  bone: string,
  side: Side,
  [x, y, z, radius]: Ball,
  { count, length, lean, arc = [0, 1] }: { count: number; length: number; lean: Triple; arc?: [number, number] },
): void {
  const way = new Vector3(...lean).normalize();
  for (let index = 0; index < count; index++) {
    const angle = 2 * Math.PI * lerp(arc[0], arc[1], (index + 0.5) / count);
    const outward = new Vector3(Math.sin(angle), 0, Math.cos(angle)).projectOnPlane(way).normalize();
    const size = length * (1 + 0.8 * noise.at(index * 1.7 + 0.3, 9 * y, side + 0.5));
    const at = (along: number, out: number): number[] =>
      new Vector3(x, y, z)
        .addScaledVector(way, along * size)
        .addScaledVector(outward, out)
        .toArray();
    const path = [at(-0.15, 0.6 * radius), at(0.35, radius + 0.06 * size), at(1, radius + 0.16 * size)];
    addThorn(skin, bone, side, 0.24 * length, path, gradient(STONE, CRUST, CRUST));
  }
}
