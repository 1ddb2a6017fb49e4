import type { FlatPose, FrontierContext } from '../../contracts/structure-context';
import { buildFuelTank, type FuelTank } from '../buildings/fuel-tank';
import { DestructibleStructure } from '../model/destructible-structure';
import { PartTrim } from '../model/part-trim';
import { AirDefenseGun } from './air-defense-gun';
import { type ServicedPad, SpaceportRocket } from './spaceport-rocket';
import type { PoweredStructure } from './staged-rocket';

export interface SpaceportSite extends FlatPose {
  /** For each gun: how far it stands to the east and to the south of its usual place, m. */
  gunShifts?: number[];
}

export interface SpaceportGroup {
  /** Generator, pad, fuel, rocket and both guns, in this order. */
  entities: DestructibleStructure[];
  rocket: SpaceportRocket;
  generator: PoweredStructure;
  pad: ServicedPad;
  fuel: FuelTank;
  guns: AirDefenseGun[];
  /** The site's own list: whoever moves a gun writes it down here. */
  gunShifts: number[];
}

const TOWER_LEVELS = 8;
const RAILING = 0xd9744a;
const LEVEL = 6; // m
/** The tower's columns as [x, z]. */
const COLUMNS = [
  [10, -4],
  [10, 0],
  [14, -4],
  [14, 0],
] as const;

/** The launch site at the foot of the mountain: cut its power, its fuel or its supports to stop the rocket. */
export function buildSpaceport(ctx: FrontierContext, site: SpaceportSite): SpaceportGroup {
  const { x, y, z, gunShifts = [] } = site;
  const generator = buildGenerator(ctx, { x: x - 35, y, z: z + 20 });
  const pad = buildPad(ctx, site);
  const fuel = buildFuelTank(ctx, { x: x + 33, y, z: z + 22, kind: 'launchfuel' });
  const rocket = new SpaceportRocket(ctx, { x, y: y + 3.5, z }, pad, fuel, generator);
  const guns = [-44, 44].map((dx, index) => {
    const shift = gunShifts[index] ?? 0;
    return new AirDefenseGun(ctx, { x: x + dx + shift, y, z: z - 18 + shift }, generator);
  });
  return { entities: [generator, pad, fuel, rocket, ...guns], rocket, generator, pad, fuel, guns, gunShifts };
}

function buildGenerator(ctx: FrontierContext, pose: FlatPose): PoweredStructure {
  const options = { ...pose, kind: 'generator', name: 'ГЕНЕРАТОР ОТКЛЮЧЁН', reward: 250 } as const;
  const generator = new DestructibleStructure(ctx, options);
  const core = generator.part(0xc4a553, [6, 3, 4], [0, 1.5, 0], { tag: 'engine', hp: 95 });
  const supports = [core];
  for (let fin = 0; fin < 5; fin++) {
    generator.part(0x435e59, [0.12, 1.8, 3.4], [-3.12 + 1.5 * fin, 1.6, 0], {
      tag: 'fin',
      hp: 12,
      supports,
      collide: false,
    });
  }
  generator.part(0x485b59, [0.4, 5, 0.4], [2, 3.5, -1], { tag: 'exhaust', hp: 30, supports });
  return Object.assign(generator.batch(), { core });
}

function buildPad(ctx: FrontierContext, { x, y, z, yaw }: FlatPose): ServicedPad {
  const options = { x, y, z, yaw, kind: 'launchpad', name: 'СТАРТ РАЗОБРАН', reward: 400 } as const;
  const pad = new DestructibleStructure(ctx, options);
  pad.landmark = true;
  const legs = [-6, 6].flatMap((legX) =>
    [-6, 6].map((legZ) => pad.part(0x718880, [1.3, 4, 1.3], [legX, 2, legZ], { tag: 'support', hp: 70 })),
  );
  const deck = pad.part(0x98a494, [16, 0.65, 16], [0, 4, 0], { tag: 'deck', hp: 140, supports: legs });
  for (const z of [-8, 8]) new PartTrim(pad, deck).hazard([-8, 4, z], [8, 4, z], 0.5);
  for (const x of [-7.8, 7.8]) new PartTrim(pad, deck).railing(RAILING, [x, 4.3, -7.8], [x, 4.3, 7.8]);
  const levels = raiseServiceTower(pad);
  const arm = pad.part(0xd0bf79, [12, 0.6, 0.7], [6, 43, -2], {
    tag: 'serviceArm',
    hp: 40,
    supports: levels[6],
    need: 2,
  });
  const cable = pad.beam(0x394e52, [11, 42, -2], [2.4, 38, -2], 0.13, { tag: 'cable', hp: 18, supports: [arm] });
  pad.part(0xd8bc74, [0.7, 0.5, 0.7], [2.4, 38, -2], { tag: 'connector', hp: 18, supports: [cable] });
  return Object.assign(pad.batch(), { deck, arm });
}

/** Returns the column pieces of each level, bottom first. */
function raiseServiceTower(pad: DestructibleStructure): number[][] {
  const levels: number[][] = Array.from({ length: TOWER_LEVELS }, () => []);
  for (const [x, z] of COLUMNS) {
    let below: number | undefined;
    for (const [level, pieces] of levels.entries()) {
      const supports = below === undefined ? undefined : [below];
      below = pad.part(0x658581, [0.42, LEVEL, 0.42], [x, 3 + LEVEL * level, z], {
        tag: 'towerSupport',
        hp: 40,
        supports,
      });
      pieces.push(below);
    }
  }
  for (const [level, pieces] of levels.slice(0, -1).entries()) {
    const top = LEVEL * (level + 1);
    const landing = { tag: 'platform', hp: 25, supports: pieces, need: 2 };
    const trim = new PartTrim(pad, pad.part(0xa4ac97, [4.4, 0.25, 4.4], [12, top, -2], landing));
    for (const z of [-4, 0]) {
      trim.railing(RAILING, [10, top, z], [14, top, z]).strut(0x758f84, [10, top - LEVEL, z], [14, top, z], 0.15);
    }
    for (const x of [14.3, 14.55]) trim.strut(0xc4c5a7, [x, top - LEVEL, 0], [x, top, 0]);
    for (const [x, pair] of [
      [10, pieces.slice(0, 2)],
      [14, pieces.slice(2)],
    ] as const) {
      pad.beam(0x758f84, [x, top - LEVEL, -4], [x, top, 0], 0.15, { tag: 'brace', hp: 18, supports: pair });
    }
    for (let rung = 0; rung < 5; rung++) {
      pad.part(0xc4c5a7, [0.6, 0.06, 0.14], [14.25, top - 5 + rung, 0], {
        tag: 'ladder',
        hp: 10,
        supports: pieces.slice(3),
        collide: false,
      });
    }
  }
  return levels;
}
