import type { NuclearLaser } from '../../../../engine/library';
import type { TankOnSphere } from '../../../planet-trajectory';
import type { BarePlanet } from '../../surface/bare-planet';
import type { CellPlanetEcology } from '../../surface/encounters/cell-planet-ecology';
import type { CellPlanetEnemies } from '../../surface/encounters/cell-planet-enemies';
import type { CellPlanetBiogeography } from '../../surface/land/biogeography';
import type { CellPlanetHazards } from '../../surface/organelles/cell-planet-hazards';
import type { CellPlanetMetabolism } from '../../surface/organelles/cell-planet-metabolism';
import type { CellPlanetOrganelles } from '../../surface/organelles/cell-planet-organelles';
import type { CellPlanetPumps } from '../currents/cell-planet-pumps';
import type { Devourer } from '../devourer/devourer';
import type { FrontierActivities } from '../frontier/frontier-activities';
import type { PlanetGunnery } from '../gunnery/planet-gunnery';
import type { PlanetDriver } from '../planet-driver';
import type { CellPlanetRaiders } from '../raiders/cell-planet-raiders';
import type { CellPlanetTraffic } from '../traffic/cell-planet-traffic';
import type { PlanetCameras } from '../view/planet-cameras';

/** Of what the player is told: panel, marker and minimap read it, and the panel's buttons act on it. */
export interface HudWorld extends BarePlanet {
  readonly tank: TankOnSphere;
  readonly driver: PlanetDriver;
  readonly gunnery: PlanetGunnery;
  readonly cameras: PlanetCameras;
  readonly laser: NuclearLaser;
  readonly biogeography: CellPlanetBiogeography;
  readonly organelles: CellPlanetOrganelles;
  readonly metabolism: CellPlanetMetabolism;
  readonly hazards: CellPlanetHazards;
  readonly ecology: CellPlanetEcology;
  readonly enemies: CellPlanetEnemies;
  readonly raiders: CellPlanetRaiders;
  readonly activities: FrontierActivities;
  readonly pumps: CellPlanetPumps;
  readonly traffic: CellPlanetTraffic;
  readonly devourer: Devourer;
}
