/*
 * Builds the timber frames and stock piles of a gallery zone. Both begin by dropping a spot onto
 * the floor, which becomes the structure's origin; heights after that are relative to it. A frame
 * goes up in the order of its supports: posts, beam, lamp housing, bulb. The posts fit themselves
 * to uneven floor and roof, so the beam may slope, and what hangs from it takes its height from
 * the beam.
 */
import type { Vector3 } from 'three';
import { DestructibleStructure, PartTrim } from '../../../engine/library';
import { SIDES } from '../../../models/details/detail-colours';
import { type CaveLamp, MineColours, type MineSite } from '../industry/mine-site';
import { type GalleryZone, onZoneFloor } from './gallery-zones';

export interface GalleryFrame {
  readonly id: string;
  readonly zone: string;
  readonly structure: DestructibleStructure;
  readonly position: Vector3;
  /** The opening between the posts and under the beam, m. */
  readonly clearWidth: number;
  readonly clearHeight: number;
  readonly lamp: CaveLamp;
}

/**
 * Shared with the other mine fittings; the wood tones below are this module's own.
 */
const { soot, iron, steel, rust, cream } = MineColours;
const DARK_WOOD = 0x4d4030;
/** From the passage's middle to each post, and a post's breadth; m. */
const HALF_SPAN = 13;
const POST = 1.15;
/** A post reaches for a roof that lies between these heights over its foot; else it is of the free height. In m. */
const ROOF = { lowest: 8, highest: 34, gap: 0.12, free: 15 } as const;
const LAMP_COLOUR = 0xffc274;

/** Two posts and a cap beam across the passage, with a lamp under the beam. */
export function buildFrame(
  { expanse, structureContext }: MineSite,
  zone: GalleryZone,
  spot: Vector3,
  number: number,
): GalleryFrame {
  const position = onZoneFloor(zone, spot, expanse.support);
  const structure = new DestructibleStructure(structureContext, {
    ...position,
    yaw: zone.yaw,
    kind: 'cave-timber-frame',
    name: 'ШАХТНАЯ КРЕПЬ РАЗОБРАНА',
    reward: 0,
  });
  // The foot is sampled along `zone.side`, but the post is placed on local x, so the zone's yaw
  // must turn local x onto that side. With the origin at 10, the foot at 9.5 and a roof at 21.5,
  // the rise of 12 is in reach: the top is 21.5 - 10 - 0.12 = 11.38 and the foot -0.5. The free
  // height too counts from the origin.
  const standPost = (side: number) => {
    const foot = onZoneFloor(zone, spot.clone().addScaledVector(zone.side, HALF_SPAN * side), expanse.support);
    const roof = expanse.roofAbove(foot.x, foot.z, foot.y + ROOF.lowest);
    const top = roof && roof.y - foot.y < ROOF.highest ? roof.y - position.y - ROOF.gap : ROOF.free;
    return { id: addPost(structure, side, foot.y - position.y, top), top };
  };
  // Left must be -1 and right 1, since the beam and its slope pair `left.top` with x -14.
  const [left, right] = [standPost(-1), standPost(1)];
  const beam = structure.beam(0x8a7152, [-14, left.top - 0.5, 0], [14, right.top - 0.5, 0], 1.05, {
    hp: 115,
    supports: [left.id, right.id],
    tag: 'beam',
  });
  // The beam's centre height at x, by linear interpolation. With tops of 11 and 13 it is 10.5 at x
  // -14, 12.5 at 14 and about 11.93 at 6.
  const beamY = (x: number) => left.top - 0.5 + ((right.top - left.top) * (x + 14)) / 28;
  const fittings = new PartTrim(structure, beam);
  for (const x of [-13, -9, -3, 3, 9, 13])
    fittings.box(iron, [0.45, 1.2, 1.17], [x, beamY(x), 0]).box(steel, [0.16, 0.16, 1.3], [x, beamY(x), 0]);
  // The lamp's cable sags from clamp to clamp.
  for (const [from, to] of [
    [-13, -9],
    [-9, -3],
    [-3, 3],
    [3, 6],
  ] as const) {
    // The middle hangs 0.7 below the ends. At z -0.6 the cable clears the beam, whose side is at
    // -0.525.
    const low = [(from + to) / 2, beamY((from + to) / 2) - 1.15, -0.6] as const;
    for (const end of [from, to]) fittings.strut(soot, [end, beamY(end) - 0.45, -0.6], low, 0.1);
  }

  // The lamp hangs level from the mean of the two tops, however the beam slopes: tops of 11 and 13
  // give 10.4.
  const y = (left.top + right.top) / 2 - 1.6;
  const housing = structure.part(0x3e4947, [3.4, 0.35, 1.6], [6, y + 0.25, 0], {
    hp: 35,
    supports: [beam],
    tag: 'lamp',
  });
  const bulb = structure.part(0xffd79a, [2.2, 0.38, 1.1], [6, y - 0.1, 0], {
    hp: 20,
    supports: [housing],
    tag: 'bulb',
    glow: 1.45,
    glowColour: LAMP_COLOUR,
  });
  // The hangers belong to the housing, and their upper ends follow the beam, so on a slope they
  // differ in length.
  for (const x of [4.8, 7.2]) new PartTrim(structure, housing).strut(iron, [x, y + 0.3, 0], [x, beamY(x), 0], 0.16);
  structure.batch();
  // The clear height takes 0.5 to the beam's centre and 0.6 for half a clamp off the lower post
  // top. The lamp hangs lower and is not counted.
  return {
    id: `${zone.id}-frame-${number}`,
    zone: zone.id,
    structure,
    position,
    clearWidth: 2 * HALF_SPAN - POST,
    clearHeight: Math.min(left.top, right.top) - 1.1,
    lamp: { structure, bulb, position: structure.partCentre(structure.parts.get(bulb)!), color: LAMP_COLOUR },
  };
}

/**
 * `foot` and `top` are heights over the structure's origin, so `foot` may be negative. Returns the
 * post's id, which the beam rests on.
 */
function addPost(structure: DestructibleStructure, side: number, foot: number, top: number): number {
  const x = HALF_SPAN * side;
  const foundation = structure.part(0x5b6460, [2.1, 0.5, 2], [x, foot + 0.25, 0], { hp: 85, tag: 'foundation' });
  // The post sinks 0.05 into its foundation to hide the joint. With foot -0.5 and top 11.38 it is
  // 11.43 long, centred on 5.665, and so runs from -0.05 to 11.38.
  const post = structure.part(0x766047, [POST, top - foot - 0.45, 1.05], [x, (top + foot + 0.45) / 2, 0], {
    hp: 105,
    supports: [foundation],
    tag: 'support',
  });
  const supports = [post];
  for (const y of [foot + 1.5, top - 1.4])
    structure.part(0x4c5250, [1.26, 0.22, 1.16], [x, y, 0], { hp: 25, supports, tag: 'strap' });
  // The brace leans 4 inward, towards the middle of the passage, and starts where the iron collar
  // below is fitted.
  structure.beam(0x65563f, [x, top - 4, 0], [9 * side, top - 0.4, 0], 0.62, { hp: 60, supports, tag: 'brace' });
  // Trim is slightly larger than the post, since faces in the same plane would flicker.
  new PartTrim(structure, post)
    .box(DARK_WOOD, [POST + 0.05, 0.9, 1.1], [x, foot + 0.95, 0])
    .box(iron, [POST + 0.1, 0.8, 1.15], [x, top - 4, 0])
    .box(DARK_WOOD, [0.07, 0.5 * (top - foot), 1.09], [x + 0.2 * side, 0.55 * (top + foot), 0])
    .hazard([x, foot + 1.8, 0], [x, foot + 4.2, 0], POST + 0.04, 1.09);
  return post;
}

/** A stack of timbers on two sleepers, and a crate. */
export function buildRouteStock(
  { expanse, structureContext }: MineSite,
  zone: GalleryZone,
  spot: Vector3,
  turn: number,
): DestructibleStructure {
  // One floor height serves the whole pile: unlike the posts, the sleepers are not fitted to the
  // ground one by one.
  const stock = new DestructibleStructure(structureContext, {
    ...onZoneFloor(zone, spot, expanse.support),
    yaw: zone.yaw + turn,
    kind: 'cave-route-stock',
    name: 'ШАХТНЫЙ ЗАПАС РАССЫПАЛСЯ',
    reward: 0,
  });
  const supports = SIDES.map((side) =>
    stock.part(0x594c39, [0.8, 0.6, 4], [2.2 * side, 0.3, 0], { hp: 40, tag: 'support' }),
  );
  for (let layer = 0; layer < 4; layer++) {
    // The step of 0.45 is a timber's thickness, so the layers lie at 0.85, 1.3, 1.75 and 2.2
    // without gaps, shifted to and fro in z.
    const [y, z] = [0.85 + 0.45 * layer, layer % 2 ? 0.3 : -0.3];
    const timber = new PartTrim(
      stock,
      stock.part(layer % 2 ? 0x927651 : 0x6c5943, [5, 0.45, 0.55], [0, y, z], { hp: 30, supports, tag: 'timber' }),
    );
    // Longer than the timber but thinner, so it shows just at the ends, as paler cut wood.
    timber.box(0xc2a87a, [5.04, 0.33, 0.43], [0, y, z]);
    for (const side of SIDES) timber.box(rust, [0.14, 0.5, 1.2], [1.5 * side, y, 0]);
  }
  const crate = new PartTrim(stock, stock.part(0x729193, [2.6, 2.4, 2.4], [3.5, 1.2, -1], { hp: 45, tag: 'supply' }));
  // Two bands cross inside the crate, and each shows 0.02 proud on one pair of opposite faces.
  crate.box(cream, [2.64, 0.5, 0.9], [3.5, 1.4, -1]).box(cream, [0.9, 0.5, 2.44], [3.5, 1.4, -1]);
  for (const side of SIDES) {
    crate.box(iron, [2.7, 0.2, 2.5], [3.5, 1.2 + 1.12 * side, -1]);
    for (const end of SIDES) crate.box(iron, [0.24, 2.4, 0.24], [3.5 + 1.23 * side, 1.2, -1 + 1.13 * end]);
  }
  return stock.batch();
}
