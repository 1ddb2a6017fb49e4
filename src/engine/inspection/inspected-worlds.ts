import { type Quaternion, Vector3 } from 'three';
import type { Triple } from '../../math/vectors';
import type { BodyRegions } from '../contracts/physics-host';
import type { PlayerRecord } from '../contracts/player-record';
import type { FurtherWorld } from '../contracts/sub-world';
import type { TankPhysics } from '../contracts/tank-physics';
import type { PlayerCombatContext } from '../contracts/world-context';
import type { WorldLayers } from '../runtime/layers/world-layers';

/** What only inspection asks of the further worlds. Each reports in plain data of its own. */
export interface AnyWorld {
  /** A camera that stands still, in place of the world's own. */
  inspection?: FixedCamera | null;
  readonly ctx?: Partial<Pick<PlayerCombatContext, 'damage' | 'factors'>>;
  /** Where the world itself decides what harm the tank takes. */
  damage?: PlayerRecord['damage'];
  support?(): unknown;
  readonly cameraLook?: Vector3;
  readonly combatFx?: { state(): unknown };
}

export interface FixedCamera {
  position: Vector3;
  target: Vector3;
}

/** The cell world and the underworld: the tank stands on a height grid. */
export interface GridWorld extends AnyWorld {
  support(): unknown;
  height(x: number, z: number): number;
  /** Takes the player's record and model to where the tank's body is. */
  syncTank(): void;
  cameraReady: boolean;
}

export interface Underworld extends GridWorld {
  readonly physics: TankPhysics & { readonly regions: BodyRegions };
  readonly expanse: { readonly surfaces: readonly RockSheet[] };
  groundProbe(x: number, z: number): unknown;
  flightClearance(): unknown;
}

interface RockSheet {
  readonly id: string;
  /** Cells along its two axes. */
  readonly nx: number;
  readonly ny: number;
  probe(i: number, j: number): unknown;
}

export interface CellPlanet extends AnyWorld {
  readonly enemies: { state(options: { support: boolean }): unknown };
  readonly raiders?: {
    readonly entities: readonly { readonly id: string; readonly t: PlayerRecord['t'] }[];
    state(options: { support: boolean }): { entities: { id: string }[] };
  };
  readonly traffic?: { predict(id: string, dt: number): CarrierPose | null };
  deckSupport(index: number): unknown;
  devourerSupport(): unknown;
  destructionState(options: object): unknown;
  aimAt(point: Triple): boolean;
  interact(action: string): unknown;
  relocate(direction: Triple, forward: Triple | null): unknown;
  atlasAction(action: string, value: unknown): boolean;
}

interface CarrierPose {
  position: Vector3;
  normal: Vector3;
  forward: Vector3;
  velocity: Vector3;
  quaternion: Quaternion;
}

export interface Globe extends AnyWorld {
  readonly surface: { site(id: string): { point(x: number, z: number, lift: number): Vector3 } };
  readonly content: { startApocalypse(): Promise<unknown> };
  readonly activities?: { start(id: string): boolean };
  aimAt?(point: Triple): boolean;
}

/** The further worlds as inspection sees them; undefined until the player has been there. */
export function inspectedWorlds(layers: WorldLayers) {
  return {
    get current() {
      return layers.current as (FurtherWorld & AnyWorld) | undefined;
    },
    get lower() {
      return layers.lower as (FurtherWorld & Underworld) | undefined;
    },
    get cell() {
      return layers.cell as (FurtherWorld & GridWorld) | undefined;
    },
    get planet() {
      return layers.planet as (FurtherWorld & CellPlanet) | undefined;
    },
    get globe() {
      return layers.globe as (FurtherWorld & Globe) | undefined;
    },
  };
}

/** Either point missing: no fixed camera. */
export function fixedCamera(position: Triple | null, target: Triple | null): FixedCamera | null {
  return position && target ? { position: new Vector3(...position), target: new Vector3(...target) } : null;
}
