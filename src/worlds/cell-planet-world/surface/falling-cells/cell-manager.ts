import type { BarePlanet } from '../bare-planet';
/** What a falling cell needs of its manager, and the manager of the world. */

import type { Vector3 } from 'three';
import type { Point3, Triple } from '../../../../math/vectors';
import type { CellBodyRig } from '../../../cell-creatures';
import type { CellPlanetEffects } from '../fragments/cell-planet-effects';
import type { EventFields } from '../world-event';

/** A cell's first touch of the ground. */
export interface CellGroundImpact {
  readonly id: string;
  readonly cellId: string;
  readonly position: Triple;
  /** m/s, N·s, kg and m. */
  readonly speed: number;
  readonly impulse: number;
  readonly impulseEstimated: true;
  readonly mass: number;
  readonly radius: number;
}

export interface FallingCellsWorld extends BarePlanet {
  readonly effects: CellPlanetEffects;
  readonly neighbours: readonly CellBodyRig[];
  onCellGroundImpact(impact: CellGroundImpact): void;
}

export interface CellManager {
  readonly world: FallingCellsWorld;
  /** s */
  readonly time: number;
  canAct(): boolean;
  up(point: Readonly<Point3>): Vector3;
  emit(type: string, cell: { readonly id: string }, fields: EventFields): void;
}
