import type { Scene } from 'three';
import type { PlayerRecord } from '../../../engine/contracts/player-record';
import type { CellPlanetContext } from '../../../engine/contracts/world-context';
import type { PlanetLocations, PlanetPhysics, PlanetTerrain, WithTank } from '../../planet-trajectory';
import type { OrganellePlan } from './organelles/cell-planet-organelles';
import type { PlanetClock } from './planet-clock';
import type { WorldEvent } from './world-event';

/** The planet before anything lives on it. Each piece is handed this, with those of the earlier pieces that it uses. */
export interface BarePlanet {
  readonly ctx: CellPlanetContext;
  readonly player: PlayerRecord;
  readonly clock: PlanetClock;
  readonly scene: Scene;
  readonly terrain: PlanetTerrain;
  readonly locations: PlanetLocations;
  readonly organellePlan: readonly OrganellePlan[];
  readonly physics: WithTank<PlanetPhysics>;
  event(event: WorldEvent): void;
}
