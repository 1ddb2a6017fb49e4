import type { Vector3 } from 'three';
import type { DebrisItem } from '../../../engine/contracts/debris';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { PlayerRecord } from '../../../engine/contracts/player-record';
import type { StructureContext } from '../../../engine/contracts/structure-context';
import type { DestructibleStructure, TerrainPhysics } from '../../../engine/library';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import type { CaveExpanse } from '../rock/cave-expanse';
import type { MakeCanvas } from '../view/signs';

/** The cave as the mine sees it: its gear, the repair working, the galleries and the return points. */
export interface MineSite {
  readonly seed: number;
  readonly expanse: CaveExpanse;
  /** The floor grid. */
  readonly height: HeightAt;
  readonly physics: TerrainPhysics;
  readonly structureContext: StructureContext;
  readonly makeCanvas: MakeCanvas;
  readonly player: Pick<PlayerRecord, 'pos' | 'alive' | 'sp' | 'hp' | 'hpMax'>;
  /** Read at use, living and dead. */
  readonly creatures: readonly { readonly alive: boolean; readonly pos: Readonly<Point3> }[];
  /** The debris pool's list. */
  readonly debris: readonly DebrisItem[];
  crater(point: Vector3, radius: number, strength: number): unknown;
  readonly toolEffect: ToolEffect;
  boom?(point: Vector3, radius: number): void;
  clock(): number;
  /** The helicopter carries the tank. */
  isFlying(): boolean;
}

/** Whether anything that lives is this near to the tank, m. */
export function isCreatureNear({ player, creatures }: MineSite, reach: number): boolean {
  for (const { alive, pos } of creatures) if (alive && areCloserThan(pos, player.pos, reach)) return true;
  return false;
}

/** A place for the world's one gallery light; lit while the bulb's part stands. */
export interface CaveLamp {
  readonly structure: DestructibleStructure;
  readonly bulb: number;
  readonly position: Vector3;
  readonly color?: number;
}

/** The dust and sparks of a tool that bites rock; the radius in m. */
export type ToolEffect = (point: Vector3, radius: number, direction: Readonly<Vector3>) => void;

/** Trim colours that all the mine's gear shares. */
export const MineColours = {
  soot: 0x232b30,
  iron: 0x465257,
  steel: 0xa8b6b5,
  rust: 0x7a4a30,
  cream: 0xe8dcb8,
  glass: 0x14323f,
} as const;
