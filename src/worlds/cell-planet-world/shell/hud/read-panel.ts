/** Takes the panel's readings straight from the managers: their `state()` copies far too much for every picture. */

import { orbitalElements } from '../../../planet-trajectory';
import type { CellPlanet } from '../cell-planet';
import { classifyOrbit } from '../gunnery/orbit-class';
import type { GroundReading, PanelReadings, ShotReading } from './panel-readings';

export function livingEnemies(_planet: CellPlanet): number {
  return 0;
}

function readGround({ player, terrain, driver, compact }: CellPlanet): GroundReading {
  const { location, immersion } = driver.surface;
  const height = terrain.h(player.pos);
  const biome = terrain.topography?.biomeSample(player.pos, Math.round(height));
  return {
    place: biome?.name ?? location?.name ?? 'Свободная мембрана',
    liquid: immersion > 0 ? (compact ? 'ВОДА' : 'ВЯЗКИЙ ГЕЛЬ') : null,
    height,
    odometer: driver.distance,
    speed: player.sp,
  };
}

function readShot({ gunnery, physics, radius }: CellPlanet): ShotReading | null {
  const round = gunnery.shots.latest?.round;
  if (!round) return null;
  const elements = orbitalElements(round.p, round.v, physics.mu, physics.center);
  return {
    status: round.status,
    orbitClass: classifyOrbit(elements, radius),
    height: elements.radius - radius,
    turns: round.angularTravel / (2 * Math.PI),
  };
}

export function readPanel(planet: CellPlanet): PanelReadings {
  const { player, physics, radius, metabolism, hazards } = planet;
  return {
    circularSpeed: Math.sqrt(physics.mu / radius),
    ground: readGround(planet),
    organelle: null,
    shot: readShot(planet),
    captured: false,
    hub: null,
    atp: metabolism.energy,
    capacity: metabolism.capacity,
    site: null,
    goal: null,
    defendedDna: null,
    raiderFiresIn: null,
    circulation: null,
    receptor: metabolism.nearby(),
    acid: hazards.dangerAt(player.pos),
    devourer: null,
  };
}
