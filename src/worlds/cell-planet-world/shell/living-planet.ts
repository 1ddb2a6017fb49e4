import { FogExp2, Scene } from 'three';
import { performanceProfileFor } from '../../../catalogues/device-profiles';
import type { CellPlanetContext } from '../../../engine/contracts/world-context';
import { SceneDrawer, setShadows } from '../../../engine/library';
import { CELL_PALETTE, createMembraneArt } from '../../cell-creatures';
import {
  buildPlanetLocations,
  createPlanetTerrain,
  PlanetAtlasCamera,
  type PlanetDetail,
  PlanetGun,
  PlanetPhysics,
  PlanetShotCamera,
  TankOnSphere,
  trackSolePoints,
  withTank,
} from '../../planet-trajectory';
import type { BarePlanet } from '../surface/bare-planet';
import { CellPlanetProps } from '../surface/colliders/cell-planet-props';
import { CellPlanetEcology } from '../surface/encounters/cell-planet-ecology';
import { CellPlanetEnemies } from '../surface/encounters/cell-planet-enemies';
import { CellPlanetEffects } from '../surface/fragments/cell-planet-effects';
import { CellPlanetBiogeography } from '../surface/land/biogeography';
import { CellPlanetLandscape } from '../surface/land/landscape';
import { CellPlanetHazards } from '../surface/organelles/cell-planet-hazards';
import { CellPlanetMetabolism } from '../surface/organelles/cell-planet-metabolism';
import { buildOrganellePlan, CellPlanetOrganelles } from '../surface/organelles/cell-planet-organelles';
import { PlanetClock } from '../surface/planet-clock';
import type { ContactHit, ShotTarget } from '../surface/shot-target';
import type { WorldEvent } from '../surface/world-event';
import { encounterOptions } from './combat/encounters';
import { EventBus } from './combat/event-bus';
import { PlanetDriver } from './planet-driver';
import { floatNeighbours, plantGlobalArt } from './view/decor';
import { lightPlanet } from './view/lights';
import { MembraneGround } from './view/membrane-ground';
import { ShotMist } from './view/shot-mist';

export interface PlanetConfiguration {
  /** m */
  readonly radius: number;
  readonly detail?: PlanetDetail | null;
}

/** Ground, player and the life that is there from the start: what all later pieces are handed. */
export type LivingPlanet = ReturnType<typeof buildLivingPlanet>;

/** The atlas frames this much above the base radius, m. */
const ATLAS_MARGIN = 67;

/** `targets` lists what the atlas marks; it is asked only in play. */
export function buildLivingPlanet(
  ctx: CellPlanetContext,
  configuration: PlanetConfiguration,
  targets: () => readonly ShotTarget[],
) {
  const { player, seed, supplies } = ctx;
  const performanceProfile = performanceProfileFor(ctx.mobileDevice);
  const scene = new Scene();
  scene.name = 'cell-planet';
  const clock = new PlanetClock(ctx);
  const bus = new EventBus(clock);

  // Ground and physics.
  const { radius } = configuration;
  const bareLocations = buildPlanetLocations({ ...configuration, seed });
  const terrain = createPlanetTerrain({ radius, seed, locations: bareLocations });
  const { compact } = terrain;
  const locations = bareLocations.setTerrain(terrain);
  const { terrainStep, terrainMaxStep, vehicleTerrainStep, fixedDt } = performanceProfile;
  const spec = { ...ctx.spec, ...trackSolePoints(player.t) };
  const physics = withTank(
    new PlanetPhysics<ContactHit>({ terrain, spec, terrainStep, terrainMaxStep, vehicleTerrainStep, fixedDt }),
  );
  const organellePlan = buildOrganellePlan({ layout: locations });
  const event = (sent: WorldEvent): void => bus.send(sent);
  const bare: BarePlanet = { ctx, player, clock, scene, terrain, locations, organellePlan, physics, event };
  const biogeography = new CellPlanetBiogeography(bare, { limit: compact ? 4 : 12 });

  // What is seen of the bare planet.
  const ground = new MembraneGround(bare, biogeography);
  const lightRig = lightPlanet(bare);
  setShadows(lightRig.sun, ctx.quality() > 0, false);
  const fog = new FogExp2(CELL_PALETTE.fog);
  scene.fog = fog;
  const drawer = new SceneDrawer({ scene, player, physics, tankPaint: supplies.tankPaint, sun: lightRig.sun });
  // The laser's.
  const lampsToCome = ctx.quality() > 0 ? 1 : 0;
  /** Flora that would be streamed round the tank; no planet has any yet. */
  const art = createMembraneArt({ scene, entries: [], count: 0, particles: false });
  const globalArt = plantGlobalArt(bare);
  const neighbours = floatNeighbours(bare);
  const landscape = new CellPlanetLandscape({
    scene,
    layout: locations,
    terrain,
    seed,
    quality: ctx.quality(),
    embeddedGroundTint: true,
  });
  supplies.sendShaders(drawer, lampsToCome);

  // The player's means.
  const tank = new TankOnSphere(physics, player);
  const gun = new PlanetGun({ ctx, physics, tank });
  const driver = new PlanetDriver({ ctx, physics, locations, tank, gun });
  const shotCamera = new PlanetShotCamera({ radius });
  const atlas = new PlanetAtlasCamera(
    {
      radius,
      scene,
      terrain,
      locations,
      biogeography,
      physics,
      targets,
      get clock() {
        return clock.time;
      },
    },
    { frameRadius: radius + ATLAS_MARGIN },
  );
  const mist = new ShotMist(scene, terrain);

  // Life on the surface.
  const effects = new CellPlanetEffects({ ...bare, performanceProfile, shotCamera });
  const organelles = new CellPlanetOrganelles({ scene, layout: locations, onEvent: event });
  const props = new CellPlanetProps(physics, organelles);
  const ecology = new CellPlanetEcology(bare);
  const encounters = encounterOptions({ ...bare, props, effects, ecology });
  const enemies = new CellPlanetEnemies(encounters);
  ecology.attach(enemies);
  const hazards = new CellPlanetHazards(bare);
  const metabolism = new CellPlanetMetabolism(bare);
  const outfit = { tank, gun, driver, atlas, mist, shotCamera };
  const life = { biogeography, art, globalArt, effects, organelles, props, ecology, enemies, hazards, metabolism };
  const seen = { ground, lightRig, fog, drawer, lampsToCome, neighbours, landscape };
  return { ...bare, physics, ...outfit, ...life, ...seen, performanceProfile, bus, encounters };
}
