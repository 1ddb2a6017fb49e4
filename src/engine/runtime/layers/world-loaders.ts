import type {
  CellPlanetContext,
  CellWorldContext,
  GlobeContext,
  UnderworldContext,
} from '../../contracts/world-context';
import type { LoadApocalypse } from '../../contracts/worlds/apocalypse';
import type { WorldsByLayer } from '../../contracts/worlds/worlds-by-layer';

/** Fetches a world's own script on its first entry and builds the world. */
export interface WorldLoaders {
  cell(context: CellWorldContext): Promise<WorldsByLayer['cell']>;
  planet(context: CellPlanetContext): Promise<WorldsByLayer['planet']>;
  globe(context: GlobeContext): Promise<WorldsByLayer['globe']>;
  lower(context: UnderworldContext): Promise<WorldsByLayer['lower']>;
  apocalypse: LoadApocalypse;
}

export const worldLoaders: WorldLoaders = {
  cell: async (context) => (await import('../../../worlds/cell-world')).loadCellWorld(context),
  planet: async (context) => (await import('../../../worlds/cell-planet-world')).loadCellPlanet(context),
  globe: async (context) => (await import('../../../worlds/arcade-globe-world')).loadArcadeGlobe(context),
  lower: async (context) => (await import('../../../worlds/underworld')).loadUnderworld(context),
  apocalypse: async (context, places) =>
    (await import('../../../worlds/surface-apocalypse')).loadApocalypse(context, places),
};
