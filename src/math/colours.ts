import type { Triple } from './vectors';

/** The channels of 0xRRGGBB as fractions of 255, without any colour-space conversion. */
export function colourFractions(colour: number): Triple {
  return [((colour >> 16) & 255) / 255, ((colour >> 8) & 255) / 255, (colour & 255) / 255];
}

/** An sRGB colour in linear light; channels are fractions. */
export function inLinearLight([red, green, blue]: Readonly<Triple>): Triple {
  return [linearChannel(red), linearChannel(green), linearChannel(blue)];
}

function linearChannel(channel: number): number {
  return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
}
