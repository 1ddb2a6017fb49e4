import type { AmmoId, TankClassId } from './ids';
import { TankClassTable } from './tank-classes';

export interface Armour {
  front: number;
  side: number;
  rear: number;
  roof: number;
}

/** Thickness by class and zone, in the unit of the rounds' penetration. */
export const ARMOUR_BY_MODEL: Readonly<Record<TankClassId, Readonly<Armour>>> = {
  scout: { front: 38, side: 24, rear: 17, roof: 14 },
  worker: { front: 62, side: 36, rear: 23, roof: 18 },
  bunker: { front: 102, side: 60, rear: 35, roof: 25 },
};

export interface ShellPenetration {
  penetration: number;
  /** Cosine of the angle off the normal below which the round glances off; 0: it never does. */
  ricochet: number;
  /** Share of the damage that gets through armour which held. */
  blocked: number;
}

/** The cluster opens before it strikes; whatever else is missing counts as armour-piercing. */
export const SHELL_PENETRATION: Readonly<
  Record<Exclude<AmmoId, 'cluster'> | 'nuclear-laser', Readonly<ShellPenetration>>
> = {
  ap: { penetration: 82, ricochet: 0.29, blocked: 0.06 },
  dart: { penetration: 138, ricochet: 0.18, blocked: 0.025 },
  needle: { penetration: 168, ricochet: 0.16, blocked: 0.025 },
  buck: { penetration: 27, ricochet: 0.38, blocked: 0.025 },
  lob: { penetration: 45, ricochet: 0, blocked: 0.23 },
  he: { penetration: 48, ricochet: 0, blocked: 0.32 },
  rocket: { penetration: 82, ricochet: 0, blocked: 0.16 },
  petal: { penetration: 65, ricochet: 0, blocked: 0.23 },
  clusterlet: { penetration: 38, ricochet: 0, blocked: 0.18 },
  pear: { penetration: 112, ricochet: 0, blocked: 0.22 },
  breach: { penetration: 94, ricochet: 0, blocked: 0.19 },
  incendiary: { penetration: 37, ricochet: 0, blocked: 0.14 },
  'nuclear-laser': { penetration: 360, ricochet: 0, blocked: 0.55 },
};

export type TankModule = 'engine' | 'turret' | 'ammo';

/** Where a module sits, in metres from the tank's ground point: to the side, up and forward, each from and to. */
interface ModuleBox {
  module: TankModule;
  x: readonly [number, number];
  y: readonly [number, number];
  z: readonly [number, number];
}

function modulesOf(model: TankClassId): readonly ModuleBox[] {
  const { width: w, length: l, turret: t } = TankClassTable[model];
  return [
    { module: 'engine', x: [-1.7 * w, 1.7 * w], y: [1.15, 2.8], z: [-3.45 * l, -1.25 * l] },
    { module: 'turret', x: [-1.7 * t, 1.7 * t], y: [2.65, 4.4], z: [-2 * t, 2.1 * t] },
    { module: 'ammo', x: [-2.16 * w, -0.82 * w], y: [1.1, 2.6], z: [-1.1 * l, 1.8 * l] },
    { module: 'ammo', x: [0.82 * w, 2.16 * w], y: [1.1, 2.6], z: [-1.1 * l, 1.8 * l] },
  ];
}

/** On equal distances the earlier box is the one that is hit. */
export const MODULE_BOXES: Readonly<Record<TankClassId, readonly ModuleBox[]>> = {
  scout: modulesOf('scout'),
  worker: modulesOf('worker'),
  bunker: modulesOf('bunker'),
};

/** Where a damaged module smokes, as the boxes count. */
export const MODULE_SMOKE: Readonly<Record<TankModule, readonly [x: number, y: number, z: number]>> = {
  engine: [0, 2.8, -2.4],
  turret: [0, 3.8, 0],
  ammo: [1.7, 2.4, 0],
};
