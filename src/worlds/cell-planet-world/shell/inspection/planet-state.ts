import { toTriple } from '../../../../math/vectors';
import type { CellPlanet } from '../build-planet';

export type CellPlanetState = ReturnType<typeof planetState>;

const REPORTED_EVENTS = 50;
export const REPORTED_BLASTS = 12;

function surfaceState({ driver, physics, terrain }: CellPlanet) {
  const { location, liquid, depth, immersion, level, covered, grip, wet, shore } = driver.surface;
  const { position } = physics.tank;
  return {
    location: location?.id ?? null,
    name: location?.name ?? null,
    liquid,
    depth,
    immersion,
    waterLevel: level,
    covered,
    grip,
    wet,
    shore,
    height: terrain.h(position),
    normal: toTriple(physics.normalTerrain(position)),
  };
}

/** The whole planet as plain data. It copies a lot: nothing in the running game may ask for it. */
export function planetState(planet: CellPlanet) {
  const { clock, performanceProfile, terrain, physics, gunnery, hazards } = planet;
  const { detail, radius } = terrain;
  const { preview } = gunnery.preview;
  const position = physics.rootPosition();
  const ecology = planet.ecology.state();
  const { districts, lakes } = planet.landscape.state();
  return {
    clock: clock.time,
    ticks: clock.ticks,
    performanceProfile,
    detail,
    radius,
    diameter: 2 * radius,
    distance: planet.driver.distance,
    position: toTriple(position),
    physics: physics.state(),
    preview: preview && { ...preview, samples: [...preview.samples] },
    shots: gunnery.shots.list.map(({ round, orbitDone }) => ({ ...physics.projectileState(round), orbitDone })),
    events: planet.bus.events.slice(-REPORTED_EVENTS),
    art: planet.art.state(),
    globalArt: planet.globalArt.state(),
    cells: planet.neighbours.map((cell) => cell.state()),
    cameraMode: planet.cameras.cameraMode,
    drawScene: planet.scene.name,
    hp: planet.player.hp,
    ownDna: ecology.ownDna,
    captured: ecology.captured,
    ecology,
    enemies: planet.enemies.state(),
    surface: surfaceState(planet),
    locations: districts,
    lakes,
    fragments: planet.effects.state(),
    terrain: planet.terrain.state(),
    nature: planet.planetNature?.state() ?? null,
    terrainColliders: physics.terrainColliders.state(),
    organelles: planet.organelles.state(),
    propColliders: planet.props.state(),
    hazards: { ...hazards.state(), danger: hazards.dangerAt(position) },
    metabolism: planet.metabolism.state(),
    shotCamera: planet.cameras.shotCamera.state(),
    lifeMotion: planet.lifeMotion.state(),
    biogeography: planet.biogeography.state(),
    atlas: planet.cameras.atlas.state(),
    biostructures: planet.biostructures.state(),
    raiders: planet.raiders.state(),
    fauna: planet.fauna.state(),
    activities: planet.activities.state(),
    pumps: planet.pumps.state(),
    traffic: planet.traffic.state(),
    circulation: planet.circulation.state(),
    devourer: planet.devourer.state(),
    sky: planet.sky.state(),
    laser: planet.laser.state(),
    neurons: planet.neurons.state(),
    interactables: planet.interactables.state(),
    fallingCells: planet.fallingCells.state(),
    blasts: planet.blasts.blastEvents.slice(-REPORTED_BLASTS),
    recovery: physics.recoveryState(),
  };
}
