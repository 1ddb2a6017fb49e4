import { FogExp2, Scene } from 'three';
import { performanceProfileFor } from '../../../catalogues/device-profiles';
import type { CellPlanetContext } from '../../../engine/contracts/world-context';
import { SceneDrawer, setShadows } from '../../../engine/library';
import { clamp } from '../../../math/scalars';
import { CELL_PALETTE, createMembraneArt } from '../../cell-creatures';
import {
  buildPlanetLocations,
  CELL_PLANET_DEFAULTS,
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
import { CellRenderChunks } from '../surface/chunks/render-chunks';
import { CellPlanetProps } from '../surface/colliders/cell-planet-props';
import { CellPlanetEcology } from '../surface/encounters/cell-planet-ecology';
import { CellPlanetEnemies } from '../surface/encounters/cell-planet-enemies';
import { FallingCells } from '../surface/falling-cells/falling-cells';
import { CellPlanetEffects } from '../surface/fragments/cell-planet-effects';
import { CellPlanetBiogeography } from '../surface/land/biogeography';
import { CellPlanetLandscape } from '../surface/land/landscape';
import { CellPlanetNature } from '../surface/land/nature';
import { CellPlanetLifeMotion } from '../surface/motion/life-motion';
import { CellPlanetHazards } from '../surface/organelles/cell-planet-hazards';
import { CellPlanetMetabolism } from '../surface/organelles/cell-planet-metabolism';
import { buildOrganellePlan, CellPlanetOrganelles } from '../surface/organelles/cell-planet-organelles';
import { PlanetClock } from '../surface/planet-clock';
import { CellInteractables } from '../surface/props/cell-interactables';
import { NeuralGrove } from '../surface/props/neural-grove';
import { SceneProps } from '../surface/props/scene-props';
import type { ContactHit } from '../surface/shot-target';
import type { WorldEvent } from '../surface/world-event';
import { CellPlanetBiostructures } from './biostructures/cell-planet-biostructures';
import { adoptBiologicalProps, adoptDecorativeBiology } from './combat/adoption';
import { type BlastOptions, PlanetBlasts } from './combat/blasts';
import { strikeGround } from './combat/cell-impact';
import { encounterOptions } from './combat/encounters';
import { EventBus } from './combat/event-bus';
import { reactTo } from './combat/event-reactions';
import { forceField } from './combat/force-field';
import { createPlanetLaser } from './combat/laser';
import { ShellStrikes } from './combat/shell-strikes';
import { PlanetTargets } from './combat/targets';
import { CellCirculation } from './currents/cell-circulation';
import { CellPlanetPumps } from './currents/cell-planet-pumps';
import { Devourer } from './devourer/devourer';
import { COMPACT_PLACEMENT } from './devourer/devourer-home';
import { CellPlanetFauna } from './fauna/cell-planet-fauna';
import { FrontierActivities } from './frontier/frontier-activities';
import { buildFrontierIntroRegion, MOST_REGIONS } from './frontier/home-region';
import { PlanetGunnery } from './gunnery/planet-gunnery';
import { PlanetHud } from './hud/planet-hud';
import { PlanetDriver } from './planet-driver';
import { CellPlanetRaiders } from './raiders/cell-planet-raiders';
import { CellPlanetTraffic } from './traffic/cell-planet-traffic';
import { DaylightDress } from './view/daylight-dress';
import { floatNeighbours, plantGlobalArt } from './view/decor';
import { LivingGround } from './view/ground-finish';
import { lightPlanet } from './view/lights';
import { MembraneGround } from './view/membrane-ground';
import { CellPanorama } from './view/panorama';
import { PlanetCameras } from './view/planet-cameras';
import { PlanetFrame } from './view/planet-frame';
import { ShotMist } from './view/shot-mist';

export interface PlanetConfiguration {
  /** m */
  readonly radius: number;
  readonly detail?: PlanetDetail | null;
}

/** Everything that the planet consists of. */
export type CellPlanet = ReturnType<typeof buildPlanet>;

/** The atlas frames this much above the base radius, m. */
const ATLAS_MARGIN = 67;

/** What a piece asks of a later one, it asks only in play. */
export function buildPlanet(ctx: CellPlanetContext, configuration: PlanetConfiguration = CELL_PLANET_DEFAULTS) {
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
      targets: () => targetSearch.list(true),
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
  const outfit = { tank, gun, atlas, mist, shotCamera };
  const life = { biogeography, art, globalArt, effects, organelles, props, ecology, enemies, hazards, metabolism };
  const planet = { ...bare, ...outfit, ...life };
  const lifeMotion = new CellPlanetLifeMotion(planet);

  // The frontier.
  const frontier = {
    limit: clamp(ctx.frontierLimit, 1, MOST_REGIONS),
    introRegion: buildFrontierIntroRegion(bare),
  };
  const blast = (point: Parameters<PlanetBlasts['blast']>[0], options?: BlastOptions) => blasts.blast(point, options);
  const biostructures = new CellPlanetBiostructures(planet, { limit: compact ? 0 : frontier.limit });
  props.addSource(biostructures);
  const raiders = new CellPlanetRaiders({ ...planet, blast }, frontier);
  const fauna = new CellPlanetFauna(planet, frontier);
  const activities = new FrontierActivities({ ...planet, raiders }, encounters, frontier);

  // Currents and threats. The carriers' route rises over the colliders that are on offer before it.
  const pumps = new CellPlanetPumps(planet, { limit: compact ? 1 : 2 });
  props.addSource(pumps);
  const line = compact ? { limit: 2, startPhase: 0.8 } : { limit: 6, startPhase: 0.127 };
  const traffic = new CellPlanetTraffic(planet, ctx.circulationPilot ? { ...line, limit: 1 } : line);
  const circulation = new CellCirculation(bare);
  const devourer = new Devourer(planet, { placement: compact ? COMPACT_PLACEMENT : undefined });
  props.addSource(devourer);
  physics.environmentAcceleration = forceField([circulation, pumps, devourer]);
  supplies.sendShaders(drawer, lampsToCome);

  // The sky, and all that can be broken.
  const sky = new CellPanorama({ ...bare, compact });
  const fallingCells = new FallingCells({
    ...planet,
    neighbours,
    onCellGroundImpact: (impact) => strikeGround({ ctx, player, director, blasts }, impact),
  });
  const { propRadius, propBodies } = performanceProfile;
  const interactables = new CellInteractables({ ...planet, lifeMotion }, { radius: propRadius, maxBodies: propBodies });
  props.addSource(interactables);
  for (const source of [interactables, fallingCells, effects]) props.addContactSource(source);

  // Whatever strikes, and what it can meet.
  const targetSearch = new PlanetTargets(
    [
      enemies,
      raiders,
      traffic,
      pumps,
      devourer,
      activities.enemies,
      activities,
      biostructures,
      organelles,
      hazards,
      fallingCells,
    ],
    [interactables, effects],
  );
  const blasts = new PlanetBlasts({ ...planet, targetSearch });
  const strikes = new ShellStrikes({ ...planet, blasts, targetSearch });
  physics.projectileContact = (from, to, round) => targetSearch.contact(from, to, round);
  physics.onProjectileContact = (round, contact) => strikes.resolveContact(round, contact);
  const cameras = new PlanetCameras({
    ...planet,
    devourer,
    shots: () => gunnery.shots.list,
    track: (regionId) => activities.track(regionId),
    panels: {
      show: () => hud.showPanels(),
      refreshAtlas: () => hud.atlasPanel.refresh(),
      atlasRectangle: () => hud.atlasPanel.rectangle(),
    },
  });
  const { director } = cameras;
  const gunnery = new PlanetGunnery({ ...planet, cameras, targetSearch, bus });
  const laser = createPlanetLaser({ ...planet, targetSearch, blasts, director });

  // What stands about becomes breakable.
  adoptBiologicalProps({ interactables, metabolism, activities, fauna, devourer });
  const neurons = new NeuralGrove({ ...bare, interactables });
  const roots = [organelles.root, biostructures.root, landscape.root];
  adoptDecorativeBiology({ interactables, ecology, terrain, roots, targets: targetSearch.list(false) });
  new SceneProps({ interactables, landscape, ecology });
  const clearings = [...activities.pads(), ...raiders.entities.map(({ pos }) => pos)];
  const planetNature = compact ? new CellPlanetNature({ ...bare, interactables }, clearings) : null;
  const renderChunks = new CellRenderChunks({ ...bare, globalArt, planetNature });

  // After the world itself: life motion, circulation, fauna, activities.
  const reacting = { ...planet, director, traffic, targetSearch };
  bus.listen(mist, { event: (heard) => reactTo(heard, reacting) }, lifeMotion, circulation, fauna, activities);

  for (const { visitMovers } of [effects, traffic, raiders, fauna, fallingCells]) drawer.movers.addEach(visitMovers);
  drawer.movers.add(devourer.softRoot);
  const seen = { ...planet, drawer, cameras, lightRig, sky, ground, planetNature, renderChunks };
  const { material } = ground.membrane;
  const dress =
    terrain.topography && material instanceof LivingGround
      ? new DaylightDress({ ...seen, pumps }, terrain.topography, material)
      : null;
  const frame = new PlanetFrame({ ...seen, fog, dress, landscape, circulation, gunnery, laser });
  const told = { driver, gunnery, cameras, laser, raiders, activities, pumps, traffic, devourer };
  // Last, so that a construction that fails leaves nothing on the page.
  const hud = new PlanetHud({ ...planet, ...told });
  const hitWorld = { player, scene, physics, combatFx: effects, moduleFX: mist.fx, blast };

  return {
    ...planet,
    ...told,
    performanceProfile,
    bus,
    ground,
    lightRig,
    drawer,
    neighbours,
    landscape,
    targetSearch,
    blasts,
    strikes,
    lifeMotion,
    biostructures,
    fauna,
    circulation,
    sky,
    fallingCells,
    interactables,
    neurons,
    planetNature,
    renderChunks,
    frame,
    hud,
    hitWorld,
  };
}
