import type { Vector3 } from 'three';
import type { StructureContext } from '../../../engine/contracts/structure-context';
import type { DestructibleStructure } from '../../../engine/library';
import type { CaveExpanse } from '../rock/cave-expanse';
import type { MakeCanvas } from '../view/signs';

/** What the builders of the mine's gear need of the world. */
export interface MineSite {
  readonly expanse: CaveExpanse;
  readonly structureContext: StructureContext;
  readonly makeCanvas: MakeCanvas;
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
