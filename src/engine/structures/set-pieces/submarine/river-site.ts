import type { AABB } from 'cannon-es';
import type { PointXZ } from '../../../../math/vectors';
import type { BodyKit } from '../../../contracts/physics-host';
import type { FlatArcadeContext } from '../../../contracts/structure-context';
import { freshBounds } from '../../../physics/bodies/fresh-bounds';

/** The river is searched from west to east, m. */
const REACH = 180;
const STEP = 6;
const RAIL_CLEARANCE = 24;
const BED = -2.2;
/** What lies under the hull: it floats along the river. */
const HULL = [-5.6, 0, 5.6].flatMap((x) => [-1.8, 1.8].map((z) => ({ x, z })));
const HULL_DEPTH = -1.2;
const WRECK_CLEARANCE = 16;
/** Nearer than this a boat would come up under the player's tracks. */
const TOO_NEAR = 30;

/** The room in which it comes up, m: half its length along the river and half its width, and from the bed to its mast. */
const ROOM = { x: 8, z: 4, bottom: -5, top: 3 } as const;

/** The nearest place of the river that is deep and long enough for a boat, with nothing over it. */
export function findRiverSite(ctx: FlatArcadeContext, wrecks: readonly { pos: PointXZ }[]): PointXZ | undefined {
  const player = ctx.player();
  const obstacles = inTheWater(ctx.physics);
  let best: PointXZ | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (let x = -REACH; x <= REACH; x += STEP) {
    const z = ctx.riverZ(x);
    if (ctx.ground(x, z) > BED || Math.abs(x - ctx.railX) < RAIL_CLEARANCE) continue;
    if (HULL.some((probe) => ctx.ground(x + probe.x, z + probe.z) > HULL_DEPTH)) continue;
    if (wrecks.some(({ pos }) => Math.hypot(pos.x - x, pos.z - z) < WRECK_CLEARANCE)) continue;
    if (obstacles.some((bounds) => isOver(bounds, x, z))) continue;
    const distance = Math.hypot(x - player.x, z - player.z);
    const cost = distance + 3 * Math.max(0, TOO_NEAR - distance);
    if (cost >= least) continue;
    least = cost;
    best = { x, z };
  }
  return best;
}

/** An iceberg would hold the boat down for good. */
function inTheWater({ world, regions, ground }: BodyKit): AABB[] {
  const bodies = new Set([...world.bodies, ...regions.registry]);
  return [...bodies]
    .filter((body) => body !== ground && body.shapes.length > 0)
    .map(freshBounds)
    .filter(({ lowerBound, upperBound }) => lowerBound.y < ROOM.top && upperBound.y > ROOM.bottom);
}

function isOver({ lowerBound, upperBound }: AABB, x: number, z: number): boolean {
  return (
    lowerBound.x < x + ROOM.x && upperBound.x > x - ROOM.x && lowerBound.z < z + ROOM.z && upperBound.z > z - ROOM.z
  );
}
