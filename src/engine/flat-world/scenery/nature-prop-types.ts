import type { Quadruple } from '../../../math/vectors';

export type NaturePropType =
  'bush' | 'reeds' | 'stump' | 'logs' | 'boulder' | 'crate' | 'barrel' | 'bench' | 'pot' | 'wheelbarrow' | 'sign';

/** What the feed calls a prop when the last of it is gone. */
export const NATURE_PROP_TYPES: Readonly<Record<NaturePropType, string>> = {
  bush: 'КУСТ',
  reeds: 'КАМЫШ',
  stump: 'ПЕНЬ',
  logs: 'БРЁВНА',
  boulder: 'КАМЕННЫЙ ОБЛОМОК',
  crate: 'ЯЩИК',
  barrel: 'БОЧКА',
  bench: 'СКАМЕЙКА',
  pot: 'КАДКА С ЦВЕТАМИ',
  wheelbarrow: 'ТАЧКА',
  sign: 'УКАЗАТЕЛЬ',
};

/** Where a prop stands, as plain data. */
export interface NaturePropSpot {
  x: number;
  y: number;
  z: number;
  type: NaturePropType;
  /** rad */
  yaw: number;
  /** How it lies on the slope, after the turn by its yaw; absent: upright. */
  lean?: Quadruple;
  /** The map's code: the same place always grows the same prop. */
  seed: number;
}
