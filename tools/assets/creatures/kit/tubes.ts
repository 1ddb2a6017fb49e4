import { CatmullRomCurve3, Vector3 } from 'three';
import { lerp } from '../../../../src/math/scalars.ts';
import { vector } from './armature.ts';
import type { Weights } from './flesh.ts';
import type { Paint } from './paint.ts';
import type { Skin } from './skin.ts';

type Place = readonly number[] | Vector3;

interface Tube {
  bone: string | ((share: number) => Weights);
  path: readonly Place[];
  /** One for each ring, from the root to the tip. A last radius of 0 ends in a point. */
  radii: readonly number[];
  /** Where the rings lie along the path, 0..1; evenly without. */
  stations?: readonly number[];
  paint: Paint | ((share: number) => Paint);
  sides: number;
  /** Grows out of the flesh added last, and breaks off together with it. */
  rooted?: boolean;
}

const toVector = (place: Place): Vector3 => (place instanceof Vector3 ? place.clone() : vector(place));

/** Sweeps what is too thin to be sampled: a leg, a fang, a horn. Both ends are closed. */
export function tube(skin: Skin, { bone, path, radii, stations, paint, sides, rooted }: Tube): void {
  const curve = new CatmullRomCurve3(path.map(toVector));
  const vertexAt = (place: Vector3, share: number): number =>
    skin.vertex(
      place,
      typeof paint === 'function' ? paint(share) : paint,
      typeof bone === 'function' ? bone(share) : [[bone, 1]],
    );
  const start = curve.getPointAt(0);
  const first = curve.getTangentAt(0);
  const across = (Math.abs(first.y) < 0.9 ? new Vector3(0, 1, 0) : new Vector3(0, 0, 1)).projectOnPlane(first);
  let before = [rooted ? skin.rootNear(start) : vertexAt(start.addScaledVector(first, -0.6 * radii[0]!), 0)];
  radii.forEach((radius, ring) => {
    const share = stations?.[ring] ?? ring / (radii.length - 1);
    const tangent = curve.getTangentAt(share);
    across.projectOnPlane(tangent).normalize();
    const vertices = Array.from({ length: radius > 0 ? sides : 1 }, (_, side) => {
      const spoke = across.clone().applyAxisAngle(tangent, (2 * Math.PI * side) / sides);
      return vertexAt(curve.getPointAt(share).addScaledVector(spoke, radius), share);
    });
    bridge(skin, before, vertices);
    before = vertices;
  });
  if (before.length === 1) return;
  bridge(skin, before, [vertexAt(curve.getPointAt(1).addScaledVector(curve.getTangentAt(1), 0.6 * radii.at(-1)!), 1)]);
}

/** Joins two rings; either may be a single point. */
function bridge(skin: Skin, from: readonly number[], to: readonly number[]): void {
  const on = (ring: readonly number[], side: number): number => ring[side % ring.length]!;
  for (let side = 0; side < Math.max(from.length, to.length); side++) {
    if (from.length > 1) skin.triangle(on(from, side), on(from, side + 1), on(to, side + 1));
    if (to.length > 1) skin.triangle(on(from, side), on(to, side + 1), on(to, side));
  }
}

/** A thorn, tooth or claw: straight through two places, curved through more. */
export function spike(skin: Skin, shape: Omit<Tube, 'radii' | 'sides'> & { radius: number; sides?: number }): void {
  const radii = shape.path.map((_, ring) => shape.radius * (1 - (ring / (shape.path.length - 1)) ** 1.3));
  tube(skin, { sides: 4, ...shape, radii });
}

/** Radii for a number of rings, from a function of the way along the tube. */
export function profile(rings: number, radiusAt: (share: number) => number): number[] {
  return Array.from({ length: rings }, (_, ring) => radiusAt(ring / (rings - 1)));
}

/** Hands a tube on from bone to bone, in even steps. */
export function alongBones(...bones: string[]): (share: number) => Weights {
  return (share) => {
    const at = lerp(0, bones.length - 1, share);
    return bones.map((bone, index) => [bone, Math.max(0, 1 - Math.abs(at - index))]);
  };
}
