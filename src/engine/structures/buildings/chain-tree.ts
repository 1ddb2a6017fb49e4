/*
 * Builds a destructible tree out of a stump, a trunk standing on it and a crown that depends on
 * the trunk. The ids of stump and trunk go onto the structure first, then the species' crown grows
 * on that trunk, and then the crown parts are listed as the trunk's rigid children. A tall pine is
 * finally given a hinge at the top of its stump and tilted over it. The geometries and the density
 * helper are exported for use elsewhere.
 */
import {
  ConeGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  LatheGeometry,
  Quaternion,
  Vector2,
  Vector3,
} from 'three';
import type { ChainTreeSpecies } from '../../../catalogues/chain-sites';
import type { Triple } from '../../../math/vectors';
import type { ConvexData } from '../../contracts/physics-host';
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import type { PartOptions } from '../model/structure-part';

/**
 * Collision hull for a pine tier, one unit wide and high and centred on the origin. Its corners
 * match those of the four-sided cone below, and the faces are wound anticlockwise seen from
 * outside; change hull and cone together.
 */
const pyramid: ConvexData = {
  vertices: [
    [0, -0.5, 0.5],
    [0.5, -0.5, 0],
    [0, -0.5, -0.5],
    [-0.5, -0.5, 0],
    [0, 0.5, 0],
  ],
  faces: [
    [0, 3, 2, 1],
    [0, 1, 4],
    [1, 2, 4],
    [2, 3, 4],
    [3, 0, 4],
  ],
};

/**
 * Each shape fits a unit cube around the origin, so a part's size acts directly as its scale. The
 * instances are shared: disposing of one or editing it affects every part that uses it.
 */
export const CHAIN_SITE_GEOMETRIES = {
  octagon: new CylinderGeometry(0.5, 0.5, 1, 8),
  crown: new IcosahedronGeometry(0.5, 0),
  pyramid: new ConeGeometry(0.5, 1, 4),
  pear: new LatheGeometry(
    [
      [0, -0.5],
      [0.34, -0.48],
      [0.49, -0.25],
      [0.5, -0.05],
      [0.34, 0.22],
      [0.16, 0.42],
      [0, 0.5],
    ].map(([x, y]) => new Vector2(x, y)),
    8,
  ),
} as const;

/** kg/m³ of whatever on these sites names no other: heavy enough to knock the next thing over. */
const SITE_DENSITY = 180;

export function partWithDensity(
  structure: DestructibleStructure,
  colour: number,
  size: Readonly<Triple>,
  position: Readonly<Triple>,
  options: PartOptions,
): number {
  // The options are spread last, so a density given by the caller replaces the default.
  return structure.part(colour, size, position, { density: SITE_DENSITY, ...options });
}

/** A tree that falls as one piece, with its stump left or knocked out. */
interface ChainTree extends DestructibleStructure {
  /** Part ids of stump and trunk. */
  root: number;
  trunk: number;
}

const names: Record<ChainTreeSpecies, string> = {
  pine: 'СОСНА-РЫЧАГ',
  topiary: 'ЁЛКА НАОБОРОТ',
  baobab: 'БАОБАБ',
};
/**
 * Height of the stump, and so also of the trunk's foot and of the hinge.
 */
const STUMP = 1.7; // m
const BARK = 0x765c46;
/** Taller pines lean, so that it is clear which way they will go. */
const UPRIGHT_HEIGHT = 12;
const LEAN = 0.34; // rad

export function buildChainTree(
  ctx: StructureContext,
  site: FlatPose,
  dx: number,
  dz: number,
  species: ChainTreeSpecies,
  height = 12,
): ChainTree {
  const { x, y, z } = site;
  // The offsets run along the world's axes, and no yaw is passed on from the site.
  const pose = { x: x + dx, y, z: z + dz };
  const structure = new DestructibleStructure(ctx, { ...pose, kind: 'chain-tree', name: names[species], reward: 25 });
  structure.gentleCollapse = true;
  const width = species === 'baobab' ? 1.9 : 0.8;
  const root = partWithDensity(structure, 0x735340, [width, STUMP, width], [0, STUMP / 2, 0], {
    tag: 'root',
    hp: 20,
    density: 240,
  });
  // Reaches from the top of the stump to `height`: at 12 m it is 10.3 m long, centred at 6.85. The
  // height must therefore exceed that of the stump.
  const trunkId = partWithDensity(structure, BARK, [width, height - STUMP, width], [0, (height + STUMP) / 2, 0], {
    tag: 'trunk',
    hp: 48,
    supports: [root],
    density: 240,
  });
  // The ids have to be in place before the crown grows, because the growers read `tree.trunk`.
  const tree: ChainTree = Object.assign(structure, { root, trunk: trunkId });
  growCrown[species](tree, height);

  const trunk = tree.parts.get(tree.trunk);
  if (trunk) {
    // Lists everything except stump and trunk, so it has to follow the crown; earlier it would
    // come out empty.
    trunk.rigidChildren = [...tree.parts.keys()].filter((id) => id !== tree.root && id !== tree.trunk);
    if (species === 'pine' && height > UPRIGHT_HEIGHT) {
      trunk.supportHinge = [
        [-0.6, STUMP, 0],
        [0.6, STUMP, 0],
      ];
      // A positive turn about x tips the top towards the tree's own +z, across the hinge line,
      // which runs along x. Multiplying on the right applies the lean in the tree's frame, and the
      // clone keeps `multiply` from changing the group's quaternion in place.
      const lean = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), LEAN);
      tree.moveTo(tree.g.position, tree.g.quaternion.clone().multiply(lean));
    }
  }
  return tree.batch();
}

const growCrown: Record<ChainTreeSpecies, (tree: ChainTree, height: number) => void> = {
  pine(tree, height) {
    for (let tier = 0; tier < 3; tier++) {
      // At 12 m the tiers are centred at 10, 11.8 and 13.6 and are 5, 4 and 3 wide. Being 4.5
      // high, they overlap.
      partWithDensity(tree, 0x467455, [5 - tier, 4.5, 5 - tier], [0, height - 2 + 1.8 * tier, 0], {
        geometry: CHAIN_SITE_GEOMETRIES.pyramid,
        convex: pyramid,
        tag: 'leaves',
        hp: 26,
        supports: [tree.trunk],
        density: 10,
      });
    }
  },
  /** Wider towards the top. */
  topiary(tree, height) {
    [0x87ad79, 0xadc48c, 0xc7d4aa].forEach((colour, tier) => {
      const width = 2 + 1.4 * tier;
      partWithDensity(tree, colour, [width, 1.4, width], [0, height - 2.5 + 1.6 * tier, 0], {
        tag: 'leaves',
        hp: 26,
        supports: [tree.trunk],
        density: 35,
      });
    });
  },
  baobab(tree, height) {
    for (const side of [-1, 1]) {
      // Each side has its own branch with a crown resting on that branch alone, so losing one
      // branch leaves the other side supported.
      const branch = tree.beam(BARK, [0, height - 2, 0], [side * 3.4, height + 0.8, 0], 0.65, {
        tag: 'branch',
        hp: 30,
        supports: [tree.trunk],
        density: SITE_DENSITY,
      });
      partWithDensity(tree, 0x8b9960, [5, 2.6, 4], [side * 3.4, height + 1.7, 0], {
        geometry: CHAIN_SITE_GEOMETRIES.crown,
        tag: 'leaves',
        hp: 26,
        supports: [branch],
        density: 30,
      });
    }
  },
};
