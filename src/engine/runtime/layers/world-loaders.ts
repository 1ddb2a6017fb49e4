import type { FurtherWorld } from '../../contracts/sub-world';
import type {
  CellPlanetContext,
  CellWorldContext,
  GlobeContext,
  UnderworldContext,
} from '../../contracts/world-context';
import type { Apocalypse, ApocalypseContext, ApocalypsePlaces } from './surface-apocalypse';

/** Fetches a world's own script on its first entry and builds the world. */
export interface WorldLoaders {
  cell(context: CellWorldContext): Promise<FurtherWorld>;
  planet(context: CellPlanetContext): Promise<FurtherWorld>;
  globe(context: GlobeContext): Promise<FurtherWorld>;
  lower(context: UnderworldContext): Promise<FurtherWorld>;
  apocalypse(context: ApocalypseContext, places: ApocalypsePlaces): Promise<Apocalypse>;
}

/** A world that this build does not have fails like one whose script can't be fetched. */
function notInThisBuild(world: string): () => Promise<never> {
  return () => Promise.reject(new Error(`This build has no ${world}`));
}

export const worldLoaders: WorldLoaders = {
  cell: notInThisBuild('cell world'),
  planet: notInThisBuild('cell planet'),
  globe: notInThisBuild('arcade globe'),
  lower: notInThisBuild('underworld'),
  apocalypse: notInThisBuild('surface apocalypse'),
};
