import type { ChainSiteId, ChainTreeSpecies } from '../../../src/catalogues/chain-sites';
import type { FlatPose, FrontierContext } from '../../../src/engine/contracts/structure-context';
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

type Build = (ctx: FrontierContext, site: FlatPose) => unknown;

const chainSite =
  (id: ChainSiteId, tree: ChainTreeSpecies): Build =>
  (ctx, site) =>
    buildChainSite(ctx, { ...site, id, tree } as never);

/** Every kind of site that stands on the maps. */
export const SITES = {
  house: buildHouse,
  hangar: buildHangar,
  depot: buildOilDepot,
  radar: (ctx, site) => buildTower(ctx, site, { radar: true }),
  plane: (ctx, site) => buildAircraft(ctx, site, 'plane'),
  helicopter: (ctx, site) => buildAircraft(ctx, site, 'helicopter'),
  ufo: (ctx, site) => buildAircraft(ctx, site, 'ufo'),
  airport: buildAirport,
  dish: (ctx, site) => buildDish(ctx, site, false),
  silo: buildSilo,
  spaceport: buildSpaceport,
  fumarole: buildFumarole,
  bunker: buildBunker,
  checkpoint: buildCheckpoint,
  watchtower: buildWatchtower,
  cableway: (ctx, site) => new Cableway(ctx, site, { x: site.x + 50, y: site.y + 10, z: site.z }),
  cruiser: (ctx, site) => new ClimateShip(ctx, site, 'cruiser'),
  sawmill: chainSite('sawmill', 'pine'),
  watergarden: chainSite('watergarden', 'topiary'),
  giantyard: chainSite('giantyard', 'baobab'),
} satisfies Record<string, Build>;

/** All of them at the same place. */
export function buildEveryStructure(ctx: FrontierContext): void {
  for (const build of Object.values<Build>(SITES)) build(ctx, { x: 3, y: 2, z: 5, yaw: 0.7 });
}
