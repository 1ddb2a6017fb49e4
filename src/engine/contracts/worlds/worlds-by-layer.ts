/*
 * Ties each layer name to its contract, so that code generic over the name gets the matching type.
 */
import type { CellLayer } from './cell-layer';
import type { GlobeLayer } from './globe-layer';
import type { LowerLayer } from './lower-layer';
import type { PlanetLayer } from './planet-layer';

/** The world behind each layer's name. */
export interface WorldsByLayer {
  lower: LowerLayer;
  cell: CellLayer;
  planet: PlanetLayer;
  globe: GlobeLayer;
}
