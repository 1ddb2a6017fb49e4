import { Vector3 } from 'three';
import { UP } from '../../../math/axes';
import type { Point3 } from '../../../math/vectors';
import type { UnderworldLayout } from '../layout/underworld-layout';
import { EAST, NORTH, type SheetPlan, SOUTH, WEST } from './sheet-plan';

type Shell = Pick<UnderworldLayout, 'grid' | 'caveHeight' | 'phase' | 'shaft'>;

const TILE = 96; // m
const WALL_ROW = 80; // m
const WALL_FOOT = -12; // m
/** Half the side of the square that stays open over the shaft, m. */
const SHAFT_OPENING = 32;
export const ROOF_COLOUR = 0x35464e;

export function ceilingY({ caveHeight, phase }: Shell, x: number, z: number): number {
  return caveHeight + 5 * Math.sin(0.014 * x + phase) + 7 * Math.cos(0.011 * z);
}

export function planRoof(layout: Shell): SheetPlan[] {
  const { grid, shaft, caveHeight } = layout;
  const relief = ({ x, z }: Point3) => caveHeight - ceilingY(layout, x, z);
  const tiles: SheetPlan[] = [];
  for (const [x, width] of roofStrips(grid.half, shaft.x)) {
    for (const [z, height] of roofStrips(grid.halfZ, shaft.z)) {
      if (Math.abs(x - shaft.x) < SHAFT_OPENING && Math.abs(z - shaft.z) < SHAFT_OPENING) continue;
      const center = new Vector3(x, caveHeight, z);
      tiles.push({ kind: 'ceiling', center, u: EAST, v: SOUTH, width, height, relief, colour: ROOF_COLOUR });
    }
  }
  return tiles;
}

/** Middle and breadth of each strip of tiles along one axis. */
function roofStrips(half: number, shaft: number): [number, number][] {
  const cuts = new Set([half]);
  for (let cut = -half; cut < half; cut += TILE) cuts.add(cut);
  for (const cut of [shaft - SHAFT_OPENING, shaft + SHAFT_OPENING]) if (Math.abs(cut) < half) cuts.add(cut);
  const sorted = [...cuts].sort((a, b) => a - b);
  return sorted.slice(1).map((end, index) => [(sorted[index]! + end) / 2, end - sorted[index]!]);
}

export function planOuterWalls({ grid: { half, halfZ }, caveHeight, phase }: Shell): SheetPlan[] {
  const relief = ({ x, y, z }: Point3) =>
    3 + 2 * Math.sin((x + z) * 0.039 + phase) + 2 * Math.sin(0.073 * y + 0.02 * (x - z));
  const sides = [
    { x: -half, z: 0, along: NORTH, length: 2 * halfZ, colour: 0x3c4c54 },
    { x: half, z: 0, along: SOUTH, length: 2 * halfZ, colour: 0x48565b },
    { x: 0, z: -halfZ, along: EAST, length: 2 * half, colour: 0x3c4c54 },
    { x: 0, z: halfZ, along: WEST, length: 2 * half, colour: 0x48565b },
  ];
  const panels: SheetPlan[] = [];
  for (const { x, z, along, length, colour } of sides) {
    for (let start = 0; start < length; start += TILE) {
      for (let foot = WALL_FOOT; foot < caveHeight + 16; foot += WALL_ROW) {
        const width = Math.min(TILE, length - start);
        const height = Math.min(WALL_ROW, caveHeight + 20 - foot);
        const center = new Vector3(x, foot + height / 2, z).addScaledVector(along, start + (width - length) / 2);
        panels.push({ kind: 'wall', center, u: along, v: UP, width, height, relief, colour });
      }
    }
  }
  return panels;
}
