/*
 * Builds a site where one broken part sets off a row of falling things: a target, three fences and
 * two trees. `buildChainSite` picks the target's builder by the site's id, then adds fences at
 * growing distances and the trees. The target is handed back as a structure and a part id, so that
 * the part can be found again among the entities. Within a structure the collapse runs along
 * `supports` and `need`, which is why lower parts are built before those resting on them.
 */
import { Quaternion, Vector3 } from 'three';
import type { ChainSiteId } from '../../../catalogues/chain-sites';
import type { EntityKind } from '../../contracts/entity-kinds';
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import type { ChainSiteSpot } from './chain-site-search';
import { buildChainTree, CHAIN_SITE_GEOMETRIES, partWithDensity } from './chain-tree';

/** The part that starts it all. */
interface ChainTarget {
  entity: DestructibleStructure;
  id: number;
}

export interface ChainSiteBuild {
  site: ChainSiteSpot;
  /** The target's structures, three fences, two trees. */
  entities: DestructibleStructure[];
  target: ChainTarget;
}

type TargetBuilder = (
  ctx: StructureContext,
  spot: ChainSiteSpot,
) => { target: ChainTarget; others?: DestructibleStructure[] };

const FENCE_STEP = 3.2; // m
const FENCES = [1, 2, 3] as const;
/** Where the row of fences begins, m from the site's middle. */
const firstFence: Record<ChainSiteId, number> = { sawmill: 1.4, watergarden: 2.4, giantyard: 4.5 };
const buildTarget: Record<ChainSiteId, TargetBuilder> = {
  sawmill(ctx, spot) {
    // At 14 m high and 9 m behind the middle, a pine that falls towards +z reaches z = 5: past the
    // rack at 1 and the fences at 1.4 and 4.6.
    const pine = buildChainTree(ctx, spot, 0, -9, 'pine', 14);
    return { target: { entity: pine, id: pine.root }, others: [buildLogRack(ctx, spot)] };
  },
  watergarden: (ctx, spot) => ({ target: buildWaterTower(ctx, spot) }),
  giantyard: (ctx, spot) => ({ target: buildPearGantry(ctx, spot) }),
};

export function buildChainSite(ctx: StructureContext, spot: ChainSiteSpot): ChainSiteBuild {
  const { target, others = [] } = buildTarget[spot.id](ctx, spot);
  const fences = FENCES.map((number) => {
    // For the sawmill this gives 1.4, 4.6 and 7.8 m.
    const distance = firstFence[spot.id] + FENCE_STEP * (number - 1);
    const fence = buildDominoFence(ctx, spot, distance, number);
    // The fence was built along +z like the others; this replaces its whole position, not just its
    // angle.
    if (spot.id === 'giantyard') layAcrossPear(fence, spot, distance);
    return fence;
  });
  const height = spot.tree === 'baobab' ? 7 : 8;
  const trees = [
    buildChainTree(ctx, spot, -9, 3, spot.tree, height),
    buildChainTree(ctx, spot, 9, 7, spot.tree, height),
  ];
  return { site: spot, entities: [target.entity, ...others, ...fences, ...trees], target };
}

/** Two posts and a panel that falls with either of them. */
export function buildDominoFence(
  ctx: StructureContext,
  { x, y, z }: FlatPose,
  dz: number,
  number: number,
): DestructibleStructure {
  const fence = makeStructure(ctx, { x, y, z: z + dz }, 'domino-fence', `ЗАБОР ${number}`, 15);
  const posts = [-2.1, 2.1].map((at) =>
    partWithDensity(fence, 0xb99267, [0.25, 1.8, 0.3], [at, 0.9, 0], { tag: 'post', hp: 3, density: 200 }),
  );
  partWithDensity(fence, 0xd2b68a, [4.7, 1.55, 0.25], [0, 1.1, 0], {
    tag: 'panel',
    hp: 2.5,
    supports: posts,
    need: 2,
    density: 120,
    // A whole panel would stop what comes after it.
    breakSegments: 4,
  });
  return fence.batch();
}

/** The giant's fences stand in a row along −x, where the pear rolls. */
function layAcrossPear(fence: DestructibleStructure, { x, y, z }: FlatPose, distance: number): void {
  fence.moveTo({ x: x - distance, y, z }, new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), Math.PI / 2));
}

function makeStructure(
  ctx: StructureContext,
  { x, y, z }: FlatPose,
  kind: EntityKind,
  name: string,
  reward = 75,
): DestructibleStructure {
  // Only the coordinates are taken over, as a spot also carries search results such as `cost` and
  // `r`.
  const structure = new DestructibleStructure(ctx, { x, y, z, kind, name, reward });
  structure.gentleCollapse = true;
  return structure;
}

function buildLogRack(ctx: StructureContext, spot: FlatPose): DestructibleStructure {
  const rack = makeStructure(ctx, spot, 'log-rack', 'КОЗЛЫ И БАЛКА');
  const legs = [-2, 2].map((x) =>
    partWithDensity(rack, 0xb96946, [0.3, 2.65, 0.4], [x, 1.325, 1], { tag: 'support', hp: 16 }),
  );
  // Its underside is at 2.675 m, just over the legs' tops at 2.65 and clear of the first fence,
  // 1.8 m high. It needs both legs, so losing one is enough to bring it down.
  partWithDensity(rack, 0x9b805c, [5.7, 0.85, 0.85], [0, 3.1, 1], {
    tag: 'log',
    hp: 32,
    supports: legs,
    need: 2,
    density: 280,
  });
  return rack.batch();
}

function buildWaterTower(ctx: StructureContext, spot: FlatPose): ChainTarget {
  const tower = makeStructure(ctx, spot, 'water-tower', 'БАК НА КУРЬИХ НОГАХ');
  // The order matters to the code below: x varies slowest, so index 0 is the leg at (-1.7, -1.5)
  // and index 2 the one at (1.7, -1.5).
  const legs = [-1.7, 1.7].flatMap((x) =>
    [-1.5, 1.5].map((z) =>
      partWithDensity(tower, 0xa65b47, [0.34, 7, 0.34], [x, 3.5, z], {
        tag: 'support',
        hp: 18,
        density: 200,
        breakSegments: 3,
      }),
    ),
  );
  // Three of the four legs still hold it; with a second one gone it loses its support, and the lid
  // goes with it.
  const tank = partWithDensity(tower, 0x6595a0, [4.2, 2.4, 4.2], [0, 8.25, 0], {
    geometry: CHAIN_SITE_GEOMETRIES.octagon,
    tag: 'tank',
    hp: 90,
    supports: legs,
    need: 3,
    density: 200,
  });
  partWithDensity(tower, 0xd3dfcf, [4.5, 0.18, 4.5], [0, 9.54, 0], {
    geometry: CHAIN_SITE_GEOMETRIES.octagon,
    tag: 'lid',
    hp: 24,
    supports: [tank],
    density: 80,
  });
  // The rungs climb from 1 to 5.9 m and all hang on leg 2 alone, so they stay when the target leg
  // breaks.
  for (let rung = 0; rung < 8; rung++) {
    partWithDensity(tower, 0xc6cfbd, [0.7, 0.08, 0.1], [2.3, 1 + 0.7 * rung, 0], {
      tag: 'rung',
      hp: 7,
      supports: legs.slice(2, 3),
      collide: false,
      density: 100,
    });
  }
  return { entity: tower.batch(), id: legs[0]! };
}

function buildPearGantry(ctx: StructureContext, spot: FlatPose): ChainTarget {
  const gantry = makeStructure(ctx, spot, 'pear-gantry', 'ГРУША ВЕЛИКАНА');
  const legs = [-1.7, 1.7].map((x) =>
    partWithDensity(gantry, 0xba6047, [0.35, 6, 0.5], [x, 3, 0], {
      tag: 'support',
      hp: 18,
      density: 200,
      breakSegments: 3,
    }),
  );
  // Either leg is enough to lose the deck, and with it the pear and then the stem.
  const deck = partWithDensity(gantry, 0xa19e83, [4.2, 0.28, 3.2], [0, 6.16, 0], {
    tag: 'deck',
    hp: 24,
    supports: legs,
    need: 2,
  });
  // The pear stands exactly on the deck: 7.9 less half of 3.2 is 6.3, the deck's top. On landing,
  // a spin of 12 at a radius of 1.35 moves its underside at 16.2 towards +x, so friction drives
  // the ball on towards −x, where the fences stand.
  const pear = partWithDensity(gantry, 0xc8b657, [2.8, 3.2, 2.8], [0, 7.9, 0], {
    geometry: CHAIN_SITE_GEOMETRIES.pear,
    tag: 'pear',
    hp: 90,
    supports: [deck],
    density: 300,
    // It falls as a ball, and spins fast enough to roll off through the fences.
    marks: { sphereRadius: 1.35, rollOff: { velocity: [-2, 0, 0], spin: [0, 0, 12] } },
  });
  partWithDensity(gantry, 0x62805a, [0.3, 0.65, 0.3], [0, 9.8, 0], {
    tag: 'stem',
    hp: 18,
    supports: [pear],
    density: 120,
  });
  // The leg at x = -1.7, on the side of the fences, is the part that starts the chain.
  return { entity: gantry.batch(), id: legs[0]! };
}
