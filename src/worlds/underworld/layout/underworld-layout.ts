import { lcgRandom } from '../../../math/random-streams';
import type { PointXZ } from '../../../math/vectors';
import { type FloorShape, floorProfile, griddedFloor } from './floor-profile';

export type CreatureType = 'spider' | 'brute' | 'bat';
export type MechanismKind = 'sluice' | 'pressure' | 'magnet';

export interface WreckSite extends PointXZ {
  yaw: number;
}

/** Spiders and bats each count their ids from 0. */
export interface CreatureSite extends PointXZ {
  type: CreatureType;
  id: number;
}

export interface MechanismSite extends PointXZ {
  kind: MechanismKind;
}

export interface ExitShaft extends PointXZ {
  radius: number;
  roofY: number;
  exitY: number;
}

export interface HallSite extends PointXZ {
  width: number;
  depth: number;
  height: number;
  id: number;
}

/** The plan of the cavern and its foundry, in metres. It never changes: the world edits a copy of the heights. */
export interface UnderworldLayout extends FloorShape {
  readonly seed: number;
  /** The roof's mean height. */
  readonly caveHeight: number;
  /** Where the helicopter hooks the tank. */
  readonly dock: Readonly<PointXZ>;
  readonly furnaces: readonly Readonly<PointXZ>[];
  readonly wrecks: readonly Readonly<WreckSite>[];
  readonly creatures: readonly Readonly<CreatureSite>[];
  /** The floor as the grid shows it. */
  readonly height: (x: number, z: number) => number;
  /** The floor before the grid samples it. */
  readonly rawHeight: (x: number, z: number) => number;
  readonly mechanisms: readonly Readonly<MechanismSite>[];
  readonly shaft: Readonly<ExitShaft>;
  /** One round each furnace. */
  readonly halls: readonly Readonly<HallSite>[];
}

const LAYOUT_SALT = 1942983077;
const CELL = 4; // m

/** The order of the draws is part of what a seed means: whoever adds or moves one changes every cavern. */
export function generateUnderworldLayout(
  seed: number,
  { width, depth }: { width: number; depth: number },
): UnderworldLayout {
  const random = lcgRandom(seed ^ LAYOUT_SALT);
  const uniform = (from: number, to: number) => from + random() * (to - from);

  const dock = { x: random() < 0.5 ? -75 : 75, z: uniform(81, 93) };
  const channel = uniform(43, 54);
  const phase = uniform(0, 2 * Math.PI);
  const channelWidth = uniform(13, 19);
  const sideWidth = uniform(91, 102);
  const furnaces = [
    { x: uniform(-48, -30), z: uniform(0, 15) },
    { x: uniform(24, 43), z: uniform(8, 24) },
    { x: uniform(-18, 8), z: channel + channelWidth + 10 },
  ];
  const wrecks = [
    { x: uniform(-77, -64), z: uniform(-83, -67), yaw: uniform(0.2, 0.8) },
    { x: dock.x < 0 ? 72 : -72, z: uniform(78, 103), yaw: uniform(-0.8, -0.3) },
    { x: 110, z: uniform(-54, -28), yaw: uniform(1.4, 2) },
  ];
  const creatures: CreatureSite[] = [];
  for (let id = 0; id < 6; id++)
    creatures.push({ type: 'spider', x: uniform(-65, 65), z: uniform(-46, channel - 10), id });
  for (let id = 0; id < 4; id++) creatures.push({ type: 'bat', x: uniform(-75, 75), z: uniform(-20, 90), id });
  creatures.push({ type: 'brute', x: uniform(-14, 14), z: channel - 13, id: 10 });
  const mechanisms: MechanismSite[] = [
    { kind: 'sluice', x: uniform(-65, -50), z: uniform(-47, -35) },
    { kind: 'pressure', x: uniform(50, 63), z: uniform(-23, -10) },
    { kind: 'magnet', x: uniform(-25, -10), z: uniform(24, channel - 7) },
  ];

  const [half, halfZ] = [width / 2, depth / 2];
  const grid = { width, depth, half, halfZ, segments: width / CELL, depthSegments: depth / CELL, cell: CELL };
  const caveHeight = Math.min(260, 0.38 * width + 70);
  const caveRadii = { x: half * (0.56 + 0.035 * Math.sin(phase)), z: halfZ * (0.56 + 0.025 * Math.cos(phase)) };
  const layout: UnderworldLayout = {
    seed: seed >>> 0,
    grid,
    caveHeight,
    caveRadii,
    dock,
    channel,
    phase,
    channelWidth,
    sideWidth,
    furnaces,
    wrecks,
    creatures,
    height: (x, z) => griddedFloor(layout, x, z),
    rawHeight: (x, z) => floorProfile(layout, x, z),
    mechanisms,
    shaft: { x: 0, z: -103, radius: 28, roofY: caveHeight, exitY: caveHeight + 42 },
    halls: furnaces.map(({ x, z }, id) => ({
      x,
      z: z + 4,
      width: id === 2 ? 28 : 32,
      depth: id === 2 ? 22 : 30,
      height: 20 + 3 * id,
      id,
    })),
  };
  return layout;
}
