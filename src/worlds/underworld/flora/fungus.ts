import type { Vector3 } from 'three';

export const FUNGUS_KINDS = ['umbrella', 'shelf', 'fern', 'moss'] as const;
export type FungusKind = (typeof FUNGUS_KINDS)[number];

interface FungusSpecies {
  /** m */
  height: number;
  /** Width over height. */
  ratio: number;
  /** It has a cap and a stem, which rounds meet. */
  hasCap: boolean;
  light?: { colour: number; intensity: number };
}

export const FUNGI: Readonly<Record<FungusKind, FungusSpecies>> = {
  umbrella: { height: 7, ratio: 0.8, hasCap: true, light: { colour: 0x73d9c8, intensity: 300 } },
  shelf: { height: 5.5, ratio: 0.8, hasCap: true, light: { colour: 0xd3a15b, intensity: 300 } },
  fern: { height: 5.2, ratio: 0.9, hasCap: false },
  moss: { height: 3.3, ratio: 1.35, hasCap: false, light: { colour: 0x8cdaaf, intensity: 80 } },
};

/** The cap's middle as a share of the height, and its radius as a share of the width. */
export const CAP = { height: 0.69, radius: 0.42 } as const;
/** A foot stands so far above the floor, m. */
export const FOOT_LIFT = 0.025;

export interface FloraEntry {
  readonly id: number;
  readonly kind: FungusKind;
  readonly wet: boolean;
  /** Id of its gallery zone. */
  readonly place: string | undefined;
  alive: boolean;
  /** Its foot. */
  readonly pos: Vector3;
  readonly height: number;
  readonly width: number;
  readonly phase: number;
}

/** The point over its foot at a share of its height. */
export function upFungus({ pos, height }: FloraEntry, share: number, out: Vector3): Vector3 {
  return out.copy(pos).setY(pos.y + share * height);
}
