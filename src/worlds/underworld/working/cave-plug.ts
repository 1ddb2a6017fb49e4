import { Vector3 } from 'three';
import type { DebrisItem } from '../../../engine/contracts/debris';
import type { ConvexData } from '../../../engine/contracts/physics-host';
import type { StructureContext } from '../../../engine/contracts/structure-context';
import { convexToGeometry, DestructibleStructure, weatheredStone } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';

const BLOCK: ConvexData = {
  vertices: [
    [-0.5, -0.5, -0.5],
    [0.5, -0.5, -0.5],
    [0.5, -0.5, 0.5],
    [-0.5, -0.5, 0.5],
    [-0.4, 0.5, -0.4],
    [0.4, 0.5, -0.4],
    [0.4, 0.5, 0.4],
    [-0.4, 0.5, 0.4],
  ],
  faces: [
    [0, 1, 2, 3],
    [7, 6, 5, 4],
    [0, 4, 5, 1],
    [1, 5, 6, 2],
    [2, 6, 7, 3],
    [3, 7, 4, 0],
  ],
};
const BLOCK_GEOMETRY = convexToGeometry(BLOCK);
const COLOURS = [0x766451, 0x8a7960, 0x635d50] as const;
const STONES = COLOURS.map(weatheredStone);
/** Blocks across and upwards. */
const COURSE = 6;

const isInBlock = ({ x, y, z }: Point3) => Math.max(Math.abs(x), Math.abs(z)) < 0.48 - 0.1 * y;

/** The wall of loose stone in the gallery's doorway. */
export class CavePlug extends DestructibleStructure {
  /** Ids of the blocks, from the bottom up. */
  readonly columns: number[][] = [];

  constructor(context: StructureContext, { x, y, z }: Point3, yaw: number) {
    super(context, { x, y, z, yaw, kind: 'cave-plug', name: 'КАМЕННАЯ ПРОБКА РАЗОБРАНА', reward: 180 });
    for (let column = 0; column < COURSE; column++) {
      const blocks: number[] = [];
      for (let row = 0; row < COURSE; row++) {
        const id = this.part(COLOURS[(column + row) % 3]!, [3.6, 2, 1.8], [(column - 2.5) * 3.6, 2 * row + 1, 0], {
          geometry: BLOCK_GEOMETRY,
          convex: BLOCK,
          inside: isInBlock,
          hp: 125,
          tag: 'plug',
          supports: row > 0 ? blocks.slice(-1) : undefined,
          density: 140,
        });
        const { m } = this.parts.get(id)!;
        m.userData.miningRubble = true;
        m.material = STONES[(column + row) % 3]!;
        blocks.push(id);
      }
      this.columns.push(blocks);
    }
    this.batch();
  }

  /** Whether the two middle columns, a tank's width, are gone. */
  get isBreached(): boolean {
    for (let row = 0; row < COURSE; row++) {
      if (this.parts.has(this.columns[2]![row]!) || this.parts.has(this.columns[3]![row]!)) return false;
    }
    return true;
  }

  /** A block falls outwards and away from the middle, so that it doesn't stop the gap again. */
  override loseSupport(id: number): DebrisItem | undefined {
    const part = this.parts.get(id);
    if (!part) return undefined;
    const velocity = new Vector3(2.2 * Math.sign(part.m.position.x), 0.2, 3.2).applyQuaternion(this.g.quaternion);
    return this.release(id, velocity, { cause: 'support-loss' });
  }
}

export function isPlugRubble({ m }: DebrisItem): boolean {
  return m.userData.miningRubble === true;
}
