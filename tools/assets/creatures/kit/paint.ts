import { clamp, lerp } from '../../../../src/math/scalars.ts';
import type { Quadruple } from '../../../../src/math/vectors.ts';

/**
 * A vertex colour in linear light, which multiplies the game's tint, and its fire: 0 is cold, the demon's stone is
 * cracked from 0.3 on, and above that the surface glows in its own colour.
 */
export type Paint = Readonly<Quadruple>;

export function mixPaint(from: Paint, to: Paint, share: number): Paint {
  const mixed = (channel: number): number => lerp(from[channel]!, to[channel]!, clamp(share, 0, 1));
  return [mixed(0), mixed(1), mixed(2), mixed(3)];
}

export function shaded([red, green, blue, fire]: Paint, light: number): Paint {
  return [red * light, green * light, blue * light, fire];
}

/** Runs through the paints in even steps. */
export function gradient(...paints: Paint[]): (share: number) => Paint {
  return (share) => {
    const at = clamp(share, 0, 1) * (paints.length - 1);
    const index = Math.min(Math.floor(at), paints.length - 2);
    return mixPaint(paints[index]!, paints[index + 1]!, at - index);
  };
}
