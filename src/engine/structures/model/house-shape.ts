import type { SupportSpan } from './structure-part';

/** One storey of a wall bay: part ids. A door has neither sill nor mullion. */
export interface BayLevel {
  sill?: number;
  /** The upright bar of its window. */
  mullion?: number;
  piers: [number, number];
  lintel: number;
  /** Two where the bay straddles the middle of an end wall. */
  lintels: number[];
}

export interface HouseBay {
  /** "x" for the walls under the eaves, "z" for the end walls. */
  axis: 'x' | 'z';
  side: -1 | 1;
  /** From the wall's negative end. */
  i: number;
  last: boolean;
  /** Bottom first. */
  levels: BayLevel[];
}

/** What holds what in a house. */
export interface HouseFrame {
  corners: { id: number; side: -1 | 1; z0: number }[];
  bays: HouseBay[];
  /** Top lintels of the side walls (spans along z) and of the end walls (along x), by side. */
  eave: Record<-1 | 1, SupportSpan[]>;
  front: Record<-1 | 1, SupportSpan[]>;
  /** By storey. */
  lintels: number[][];
}

/** Measures of a house in m; its fields stand on the structure itself. */
export interface HouseShape {
  width: number;
  depth: number;
  wallHeight: number;
  roofRise: number;
  /** Number of storeys. */
  topY: number;
  frame: HouseFrame;
  /** The roof slope of each side. */
  slopes: Record<-1 | 1, number>;
  halfGables: { id: number; sx: -1 | 1; gz: number }[];
}
