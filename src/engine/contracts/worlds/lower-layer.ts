import type { Object3D } from 'three';
import type { Point3, PointXZ, Triple } from '../../../math/vectors';
import type { BodyRegions } from '../physics-host';
import type { HeightfieldWorld } from './heightfield-world';

type Parts = ReadonlyMap<number, { readonly m: Object3D; readonly tag?: string }>;

export interface CaveStructure {
  readonly alive: boolean;
  readonly pos: Point3;
  readonly parts: Parts;
}

export interface CaveWorkingState {
  phase: 'blocked' | 'digging' | 'settling' | 'open' | 'claimed' | (string & {});
  claimed: boolean;
  origin?: Triple;
  gate?: Triple;
  depot?: Triple;
  repairTime?: number;
}

/** The repair working in the spiral's first room. */
export interface CaveWorking {
  readonly claimed: boolean;
  readonly origin: Point3;
  readonly depot: Point3;
  readonly gatePosition: Point3;
  /** Unit vector from the spiral into the working. */
  readonly out: Point3;
  readonly room: { readonly id: number; readonly outward: Point3 };
  /** The repair stand with its supply crates. */
  readonly fixture: CaveStructure;
  readonly machine?: { readonly structure: CaveStructure; readonly switchId: number };
  state(): CaveWorkingState;
}

export interface CaveCreature {
  readonly alive: boolean;
  readonly pos: Point3;
  readonly species: { readonly name: string };
  readonly index?: number;
  aimPoint?(): Point3 | undefined;
}

interface RockSheet {
  readonly id: string;
  /** Cells along its two axes. */
  readonly nx: number;
  readonly ny: number;
  probe(i: number, j: number): unknown;
}

/** The underworld, as the engine sees it. */
export interface LowerLayer extends HeightfieldWorld {
  readonly physics: HeightfieldWorld['physics'] & { readonly regions: BodyRegions };
  readonly layout: { readonly seed: number; readonly dock: Readonly<PointXZ> };
  readonly expanse: { readonly route: readonly Point3[]; readonly surfaces: readonly RockSheet[] };
  readonly creatures: readonly CaveCreature[];
  readonly working: CaveWorking;
  readonly checkpoints: { state(): { current?: { id: string } } };
  readonly mechanisms: readonly {
    readonly kind: string;
    readonly active: boolean;
    readonly structure: { readonly parts: Parts };
    /** Id of the part that sets it off. */
    readonly trigger: number;
  }[];
  readonly furnaces: readonly { readonly parts: Parts; readonly core: number }[];
  readonly cooling: {
    readonly z0: number;
    readonly z1: number;
    readonly front?: number;
    state(): { readonly ready: boolean };
  };
  /** Set while the helicopter flies out. */
  readonly flight: object | null;

  /** How many furnaces still burn. */
  remaining(): number;
  /** The floor's height there: as the rules sample it, as it is drawn, and as the physics has it. */
  groundProbe(x: number, z: number): { sample: number; visible: number | null; physical: number | null };
  flightClearance(): unknown;
}
