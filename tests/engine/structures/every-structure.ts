import type { ChainSiteId, ChainTreeSpecies } from '../../../src/catalogues/chain-sites';
import type { FrontierContext } from '../../../src/engine/contracts/structure-context';
import { buildAirport } from '../../../src/engine/flat-world/sites/airport';
import { buildDish } from '../../../src/engine/flat-world/sites/big-dish';
import { Cableway } from '../../../src/engine/flat-world/sites/cableway';
import { ClimateShip } from '../../../src/engine/flat-world/sites/climate-ship';
import { buildSilo } from '../../../src/engine/flat-world/sites/missile-silo';
import { buildAircraft } from '../../../src/engine/structures/buildings/aircraft-builder';
import { buildChainSite } from '../../../src/engine/structures/buildings/chain-reaction-sites';
import { buildHangar } from '../../../src/engine/structures/buildings/hangar-builder';
import { buildHouse } from '../../../src/engine/structures/buildings/house-builder';
import { buildOilDepot } from '../../../src/engine/structures/buildings/oil-depot-builder';
import { buildTower } from '../../../src/engine/structures/buildings/tower-builder';
import {
  buildBunker,
  buildCheckpoint,
  buildFumarole,
  buildWatchtower,
} from '../../../src/engine/structures/frontier/frontier-outposts';
import { buildSpaceport } from '../../../src/engine/structures/frontier/spaceport-builder';

/** One of every kind that stands on the maps, all at the same place. */
export function buildEveryStructure(ctx: FrontierContext): void {
  const site = { x: 3, y: 2, z: 5, yaw: 0.7 };
  buildHouse(ctx, site);
  buildHangar(ctx, site);
  buildOilDepot(ctx, site);
  buildTower(ctx, site, { radar: true });
  for (const type of ['plane', 'helicopter', 'ufo'] as const) buildAircraft(ctx, site, type);
  buildAirport(ctx, site);
  buildDish(ctx, site, false);
  buildSilo(ctx, site);
  buildSpaceport(ctx, site);
  for (const build of [buildFumarole, buildBunker, buildCheckpoint, buildWatchtower]) build(ctx, site);
  new Cableway(ctx, site, { x: 50, y: 10, z: 0 });
  new ClimateShip(ctx, site, 'cruiser');
  const chains: [ChainSiteId, ChainTreeSpecies][] = [
    ['sawmill', 'pine'],
    ['watergarden', 'topiary'],
    ['giantyard', 'baobab'],
  ];
  for (const [id, tree] of chains) buildChainSite(ctx, { ...site, id, tree } as never);
}
