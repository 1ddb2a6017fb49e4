/** What a falling cell needs of its manager, and the manager of the world. */

import type { World } from 'cannon-es';
import type { Object3D, Vector3 } from 'three';
import type { Point3, Triple } from '../../../../math/vectors';
import type { CellBodyRig } from '../../../cell-creatures';
import type { CellPlanetEffects } from '../fragments/cell-planet-effects';
import type { PlanetClock } from '../planet-clock';
import type { EventFields, WorldEvent } from '../world-event';
import type { Ground } from './cell-hulk';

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

export interface FallingCellsWorld {
  readonly clock: Pick<PlanetClock, 'isRunning' | 'time'>;
  readonly scene: Object3D;
  readonly physics: { readonly world: World; upAt(point: Readonly<Point3>, out: Vector3): Vector3 };
  readonly terrain: Ground;
  readonly player: { readonly pos: Vector3 };
  readonly effects: Pick<CellPlanetEffects, 'fracture' | 'items'>;
  readonly neighbours: readonly CellBodyRig[];
  event(event: WorldEvent): void;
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
