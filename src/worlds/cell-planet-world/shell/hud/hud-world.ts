import type { NuclearLaser } from '../../../../engine/library';
import type { CellPlanetPumps } from '../currents/cell-planet-pumps';
import type { Devourer } from '../devourer/devourer';
import type { FrontierActivities } from '../frontier/frontier-activities';
import type { PlanetGunnery } from '../gunnery/planet-gunnery';
import type { LivingPlanet } from '../living-planet';
import type { CellPlanetRaiders } from '../raiders/cell-planet-raiders';
import type { CellPlanetTraffic } from '../traffic/cell-planet-traffic';
import type { PlanetCameras } from '../view/planet-cameras';

/** Of what the player is told: panel, marker and minimap read it, and the panel's buttons act on it. */
export interface HudWorld extends LivingPlanet {
  readonly gunnery: PlanetGunnery;
  readonly cameras: PlanetCameras;
  readonly laser: NuclearLaser;
  readonly raiders: CellPlanetRaiders;
  readonly activities: FrontierActivities;
  readonly pumps: CellPlanetPumps;
  readonly traffic: CellPlanetTraffic;
  readonly devourer: Devourer;
}
