import type { GameRandom } from '../../../math/random-streams';
import type { StructureContext } from '../../contracts/structure-context';
import { buildHouse } from '../../structures/buildings/house-builder';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';

interface VillageGround {
  random: Pick<GameRandom, 'int' | 'range'>;
  structures: StructureContext;
  height(x: number, z: number): number;
  /** Levels the ground to a height over a radius, fading out over the feather; all in m. */
  grade(x: number, z: number, level: number, radius: number, feather: number): void;
}

const WALL_COLOURS = [0xd8cfb8, 0xc9b79a, 0xb9c2c6, 0xd6bfa4, 0xa9b0a2];
const ROOF_COLOURS = [0x8c4230, 0x6b4230, 0x4c5560];
const BAY = 4; // m
const FEATHER = 6;
const STEP = 0.12; // from the ground up to the door

/** A house of any size, turned any way. It takes six draws from the map's stream, whatever the ground is like. */
export function villageHouse(
  { random, structures, height, grade }: VillageGround,
  x: number,
  z: number,
): DestructibleStructure {
  const width = BAY * random.int(3, 4);
  const depth = BAY * random.int(2, 4);
  const floors = random.int(1, 3);
  const yaw = random.range(0, 2 * Math.PI);

  const cos = Math.cos(yaw);
  const sin = Math.sin(yaw);
  const corners = [-width / 2, width / 2].flatMap((dx) =>
    [-depth / 2, depth / 2].map((dz) => height(x + dx * cos + dz * sin, z - dx * sin + dz * cos)),
  );
  const level = Math.max(...corners);
  grade(x, z, level, Math.hypot(width, depth) / 2 + 0.5, FEATHER);

  const color = WALL_COLOURS[random.int(0, WALL_COLOURS.length - 1)];
  const roofColor = ROOF_COLOURS[random.int(0, ROOF_COLOURS.length - 1)];
  return buildHouse(structures, { x, y: level + STEP, z, yaw, width, depth, floors, color, roofColor });
}
