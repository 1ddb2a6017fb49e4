import { Vector3 } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { lcgRandom, type RandomStream } from '../../../math/random-streams';
import { type GalleryZone, onZoneFloor } from '../galleries/gallery-zones';
import type { CaveExpanse } from '../rock/cave-expanse';
import { roomSpot } from '../rock/room-plan';
import { sideOf } from '../rock/sheet-plan';
import { type FloraEntry, FOOT_LIFT, FUNGI, FUNGUS_KINDS, type FungusKind } from './fungus';

interface FloraGround {
  readonly seed: number;
  readonly expanse: CaveExpanse;
  readonly height: HeightAt;
  readonly zones: readonly GalleryZone[];
}

export interface PatchPlan {
  floor: Vector3;
  entries: FloraEntry[];
}

interface PatchSite {
  floor: Vector3;
  count: number;
  /** m */
  spread: number;
  /** A gallery zone's id makes it a wet bed. */
  place?: string;
}

const FLORA_SALT = 15796793;
const WET_CYCLE: readonly FungusKind[] = ['umbrella', 'fern', 'umbrella', 'moss', 'shelf'];
/** Of the umbrella that opens each wet cycle, m. */
const GIANT_HEIGHT = 11;
/** Nothing grows below this height, so far off its patch's level, or so near to the cavern's edge; m. */
const LIMITS = { lowest: -1.5, step: 3, border: 12 } as const;
const ENTRY_PATCHES = [
  [-17, -108],
  [18, -101],
  [-27, -84],
  [31, -88],
  [-43, -119],
  [47, -116],
] as const;
/** Of the grid that the floor's patches are scattered round, and how far they stray; m. */
const SPACING = 78;
const SCATTER = 34;

/** Every fungus of the cavern. The order of the draws is part of what a seed means. */
export function planFlora(ground: FloraGround): PatchPlan[] {
  const random = lcgRandom(ground.seed ^ FLORA_SALT);
  const patches: PatchPlan[] = [];
  let total = 0;
  // The sites come one by one, since they draw from the same stream as their fungi.
  for (const site of patchSites(ground, random)) {
    const entries = growPatch(ground.expanse, site, random, total);
    total += entries.length;
    patches.push({ floor: site.floor, entries });
  }
  return patches;
}

function* patchSites({ expanse, height, zones }: FloraGround, random: RandomStream): Iterable<PatchSite> {
  const { half, halfZ, radii, rooms, route, support } = expanse;
  const below = (point: Vector3, maxY: number) => point.setY(support(point.x, point.z, maxY));
  for (const [x, z] of ENTRY_PATCHES) yield { floor: below(new Vector3(x, 0, z), 8), count: 13, spread: 7 };

  for (let row = 60 - halfZ; row < halfZ - 30; row += SPACING) {
    for (let column = 48 - half; column < half - 30; column += SPACING) {
      const x = column + (random() - 0.5) * SCATTER;
      const z = row + (random() - 0.5) * SCATTER;
      const ring = Math.hypot(x / radii.x, z / radii.z);
      const isInBasin = Math.abs(x) < 105 && z > -155 && z < 145;
      if (height(x, z) < LIMITS.lowest || isInBasin || (ring > 0.86 && ring < 1.12)) continue;
      yield { floor: new Vector3(x, height(x, z), z), count: 9, spread: 7 };
    }
  }
  for (const room of rooms) {
    for (const side of [-29, 29]) {
      for (const out of [-20, 3, 20])
        yield { floor: below(roomSpot(room, side, out), room.interior.y + 6), count: 8, spread: 4.8 };
    }
  }
  for (let index = 2; index + 1 < route.length; index += 4) {
    const point = route[index]!;
    const aside = sideOf(new Vector3().subVectors(route[index + 1]!, point)).setLength(index % 8 === 2 ? 15 : -15);
    yield { floor: below(aside.add(point), point.y + 5), count: 5, spread: 2 };
  }
  for (const zone of zones) {
    for (const spot of zone.wet)
      yield { floor: onZoneFloor(zone, spot, support), count: 25, spread: 7, place: zone.id };
  }
}

function growPatch(
  expanse: CaveExpanse,
  { floor, count, spread, place }: PatchSite,
  random: RandomStream,
  firstId: number,
): FloraEntry[] {
  const wet = place !== undefined;
  const cycle = wet ? WET_CYCLE : FUNGUS_KINDS;
  const entries: FloraEntry[] = [];
  for (let index = 0; index < count; index++) {
    const angle = random() * 2 * Math.PI;
    const pos = new Vector3().setFromCylindricalCoords(Math.sqrt(random()) * spread, angle, 0).add(floor);
    const ground = expanse.support(pos.x, pos.z, floor.y + 5);
    const toEdge = Math.min(expanse.half - Math.abs(pos.x), expanse.halfZ - Math.abs(pos.z));
    if (ground < LIMITS.lowest || Math.abs(ground - floor.y) > LIMITS.step || toEdge < LIMITS.border) continue;
    const kind = cycle[index % cycle.length]!;
    const height = (wet && index % cycle.length === 0 ? GIANT_HEIGHT : FUNGI[kind].height) * (0.7 + random() * 0.65);
    pos.y = ground + FOOT_LIFT;
    entries.push({
      id: firstId + entries.length,
      kind,
      wet,
      place,
      alive: true,
      pos,
      height,
      width: height * FUNGI[kind].ratio,
      phase: random() * 6.28,
    });
  }
  return entries;
}
