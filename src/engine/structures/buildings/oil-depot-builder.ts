import type { Triple } from '../../../math/vectors';
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import { STRUCTURE_GEOMETRIES } from '../model/structure-geometry';
import { buildFuelTank } from './fuel-tank';

const { cylinder } = STRUCTURE_GEOMETRIES;
const QUARTER = Math.PI / 2;
/** Where tanks and pipes stand along the depot; 12 m apart, so that one burning tank lights the next. */
const TANKS = [-11, 1, 13] as const;

/** Three tanks, the pumping station and the fence, in this order. The tanks ignore the site's yaw. */
export function buildOilDepot(ctx: StructureContext, site: FlatPose): DestructibleStructure[] {
  const { x, y, z } = site;
  return [
    ...TANKS.map((dx) => buildFuelTank(ctx, { x: x + dx, y, z: z - 7 })),
    buildPumpingStation(ctx, site),
    buildFence(ctx, site),
  ];
}

function buildPumpingStation(ctx: StructureContext, site: FlatPose): DestructibleStructure {
  const station = new DestructibleStructure(ctx, { ...site, kind: 'pipes', name: 'НАСОСНАЯ ОТКЛЮЧЕНА', reward: 90 });
  const pipe = (length: number, position: Triple, hp: number, rotation?: Triple, supports?: number[]) =>
    station.part(0xb6904c, [0.55, length, 0.55], position, { geometry: cylinder, rotation, tag: 'pipe', hp, supports });

  const pump = station.part(0x5c8478, [4, 2.1, 3], [2, 1.05, 9], { tag: 'pump', hp: 55 });
  const risers = TANKS.map((x) => {
    // It lies on the riser that comes next.
    pipe(14, [x, 1.4, 1], 30, [QUARTER, 0, 0], [station.sequence + 1]);
    return pipe(1.4, [x, 0.7, 8], 22);
  });
  pipe(26, [1, 1.4, 8], 28, [0, 0, QUARTER], risers);
  station.part(0x405c60, [2, 1.5, 0.18], [2, 2.2, 10.55], { tag: 'control', hp: 15, supports: [pump] });
  return station.batch();
}

/** Round the whole depot, with a gate at +z. */
function buildFence(ctx: StructureContext, site: FlatPose): DestructibleStructure {
  const fence = new DestructibleStructure(ctx, { ...site, kind: 'fence', name: 'ЗАБОР В РАСХОД', reward: 60 });
  const post = (x: number, z: number, railSize: Triple, railX: number, railZ: number) => {
    const id = fence.part(0x566763, [0.16, 2.6, 0.16], [x, 1.3, z], { tag: 'post', hp: 12 });
    for (const y of [0.8, 1.9])
      fence.part(0x81938a, railSize, [railX, y, railZ], { tag: 'rail', hp: 10, supports: [id] });
  };
  for (const side of [-1, 1]) {
    for (let i = 0; i < 11; i++) {
      const z = -21 + 4.2 * i;
      post(side * 25, z, [0.1, 0.12, 4.2], side * 25, z + 2.1);
    }
  }
  for (const side of [-1, 1]) {
    for (let i = 0; i < 12; i++) {
      const x = -24 + 4.4 * i;
      const isGate = side > 0 && Math.abs(x) < 5;
      if (!isGate) post(x, side * 23, [4.4, 0.12, 0.1], x + 2.2, side * 23);
    }
  }
  return fence.batch();
}
