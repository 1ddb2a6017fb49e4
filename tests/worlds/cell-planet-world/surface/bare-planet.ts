import { Scene, Vector3 } from 'three';
import { performanceProfileFor } from '../../../../src/catalogues/device-profiles';
import type { QualityLevel } from '../../../../src/catalogues/ids';
import type { PlayerRecord } from '../../../../src/engine/contracts/player-record';
import type { CellPlanetContext } from '../../../../src/engine/contracts/world-context';
import { UP } from '../../../../src/math/axes';
import type { Point3 } from '../../../../src/math/vectors';
import { PlanetClock } from '../../../../src/worlds/cell-planet-world/surface/planet-clock';
import type { WorldEvent } from '../../../../src/worlds/cell-planet-world/surface/world-event';
import { buildPlanetLocations, createPlanetTerrain, withTank } from '../../../../src/worlds/planet-trajectory';
import { cellGround, planet } from '../../planet-trajectory/planets';

export interface PlanetChoice {
  seed?: number;
  /** Where the tank starts. */
  normal?: Point3;
  mobile?: boolean;
  detailed?: boolean;
}

function detailedGround(seed: number) {
  const locations = buildPlanetLocations({ radius: 1000, detail: 'detailed', seed });
  const terrain = createPlanetTerrain({ radius: 1000, seed, locations });
  locations.setTerrain(terrain);
  return terrain;
}

/** The real terrain, physics and tank body, with what the planet's life reads of its world. Nothing lives on it yet. */
export function barePlanet({ seed = 7331, normal = UP, mobile = false, detailed = false }: PlanetChoice = {}) {
  const terrain = detailed ? detailedGround(seed) : cellGround(seed);
  const physics = withTank(planet(terrain, { normal }));
  const events: WorldEvent[] = [];
  const listeners: ((event: WorldEvent) => unknown)[] = [];
  const ctx = {
    seed,
    isPaused: false,
    messages: [] as string[],
    rewards: [] as [number, string | undefined][],
    paused: () => ctx.isPaused,
    quality: (): QualityLevel => 1,
    message: (text: string) => void ctx.messages.push(text),
    reward: (points: number, label?: string) => void ctx.rewards.push([points, label]),
  };
  return {
    scene: new Scene(),
    radius: terrain.radius,
    terrain,
    locations: terrain.locations,
    organellePlan: [],
    physics,
    performanceProfile: performanceProfileFor(mobile),
    ctx: ctx as typeof ctx & CellPlanetContext,
    clock: Object.assign(new PlanetClock(ctx), { active: true }),
    player: { alive: true, pos: physics.rootPosition(new Vector3()) } as PlayerRecord,
    events,
    listeners,
    event(event: WorldEvent): void {
      events.push(event);
      for (const listener of listeners) listener(event);
    },
    eventsOf: (type: string) => events.filter((event) => event.type === type),
  };
}
