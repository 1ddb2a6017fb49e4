import { Vector3 } from 'three';
import type { TankClassId } from '../../../src/catalogues/ids';
import { tankSpec } from '../../../src/catalogues/tank-spec';
import type { DriveControls } from '../../../src/engine/contracts/control-state';
import { TankModels } from '../../../src/models/tanks/tank-models';
import { TankPaint } from '../../../src/models/tanks/tank-paint';
import {
  buildPlanetLocations,
  CELL_PLANET_DEFAULTS,
  createPlanetTerrain,
  type PlanetGround,
  PlanetPhysics,
  type PlanetPhysicsOptions,
  type PlanetTerrain,
  trackSolePoints,
} from '../../../src/worlds/planet-trajectory';
import { fleetLibrary } from '../../models/model-files';

export const STEP = 1 / 60;

const library = fleetLibrary();
await library.loadFleetAssets();
const models = new TankModels(library, new TankPaint(() => undefined));

export const realTank = (model: TankClassId) => models.buildFleetTank(model, 'army')!;

export function cellGround(seed?: number): PlanetTerrain {
  const locations = buildPlanetLocations({ ...CELL_PLANET_DEFAULTS, seed });
  const terrain = createPlanetTerrain({ radius: locations.radius, seed, locations });
  locations.setTerrain(terrain);
  return terrain;
}

export const bareSphere = (radius = 220): PlanetTerrain => createPlanetTerrain({ radius, detail: 'detailed' });

/** A globe with a hillside that rises towards +x, for 60 m to each side of the plane x = 0. */
export function hillside(degrees: number): PlanetTerrain {
  const rise = Math.tan((degrees * Math.PI) / 180);
  return createPlanetTerrain({ radius: 520, heightSource: ({ x }) => rise * Math.max(-60, Math.min(60, 520 * x)) });
}

/** A real tank on that ground, with a desktop's settings. */
export function planet(
  terrain: PlanetGround,
  options: Partial<PlanetPhysicsOptions> = {},
  model: TankClassId = 'worker',
) {
  const spec = { ...tankSpec(model), ...trackSolePoints(realTank(model)) };
  return new PlanetPhysics({ terrain, spec, fixedDt: STEP, terrainMaxStep: 6, ...options });
}

type Controls = Partial<DriveControls>;

export function play(physics: PlanetPhysics, seconds: number, controls: Controls | (() => Controls) = { brake: true }) {
  for (let step = 0; step < Math.round(seconds / STEP); step++) {
    physics.step(STEP, typeof controls === 'function' ? controls() : controls);
  }
}

/** Full throttle, and the steering towards a point of the route a little ahead. */
export function followRoute(physics: PlanetPhysics, { locations }: PlanetTerrain): Controls {
  const { position, quaternion, velocity } = physics.tank!;
  const phase = Math.atan2(position.z, position.y) + (8 + velocity.length()) / locations.radius;
  const ahead = locations.routeNormal(phase).multiplyScalar(locations.radius).sub(position);
  const along = (x: number, z: number): number => ahead.dot(new Vector3(x, 0, z).applyQuaternion(quaternion));
  const bearing = Math.atan2(along(1, 0), along(0, 1));
  return { throttle: Math.abs(bearing) < 0.2 ? 1 : 0.5, steer: 3 * bearing };
}
