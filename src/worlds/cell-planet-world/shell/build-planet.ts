import type { CellPlanetContext } from '../../../engine/contracts/world-context';
import { clamp } from '../../../math/scalars';
import { CELL_PLANET_DEFAULTS } from '../../planet-trajectory';
import { CellRenderChunks } from '../surface/chunks/render-chunks';
import { FallingCells } from '../surface/falling-cells/falling-cells';
import { CellPlanetNature } from '../surface/land/nature';
import { CellPlanetLifeMotion } from '../surface/motion/life-motion';
import { CellInteractables } from '../surface/props/cell-interactables';
import { NeuralGrove } from '../surface/props/neural-grove';
import { SceneProps } from '../surface/props/scene-props';
import { CellPlanetBiostructures } from './biostructures/cell-planet-biostructures';
import { adoptBiologicalProps, adoptDecorativeBiology } from './combat/adoption';
import { type BlastOptions, PlanetBlasts } from './combat/blasts';
import { strikeGround } from './combat/cell-impact';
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
import { buildLivingPlanet, type PlanetConfiguration } from './living-planet';
import { CellPlanetRaiders } from './raiders/cell-planet-raiders';
import { CellPlanetTraffic } from './traffic/cell-planet-traffic';
import { BeyondHorizon } from './view/beyond-horizon';
import { DaylightDress } from './view/daylight-dress';
import { LivingGround } from './view/ground-finish';
import { CellPanorama } from './view/panorama';
import { PlanetCameras } from './view/planet-cameras';
import { PlanetFrame } from './view/planet-frame';

/** Everything that the planet consists of. */
export type CellPlanet = ReturnType<typeof buildPlanet>;

/** What a piece asks of a later one, it asks only in play. */
export function buildPlanet(ctx: CellPlanetContext, configuration: PlanetConfiguration = CELL_PLANET_DEFAULTS) {
  const planet = buildLivingPlanet(ctx, configuration, () => targetSearch.list(true));
  const { player, scene, terrain, physics, drawer, bus, encounters, performanceProfile } = planet;
  const { mist, effects, organelles, props, ecology, enemies, hazards, metabolism, ground, landscape } = planet;
  const { compact } = terrain;
  const lifeMotion = new CellPlanetLifeMotion(planet);

  // The frontier.
  const frontier = {
    limit: clamp(ctx.frontierLimit, 1, MOST_REGIONS),
    introRegion: buildFrontierIntroRegion(planet),
  };
  const blast = (
    point: Parameters<PlanetBlasts['blast']>[0],
    options?: BlastOptions,
  ): ReturnType<PlanetBlasts['blast']> => blasts.blast(point, options);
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
  const circulation = new CellCirculation(planet);
  const devourer = new Devourer(planet, { placement: compact ? COMPACT_PLACEMENT : undefined });
  props.addSource(devourer);
  physics.environmentAcceleration = forceField([circulation, pumps, devourer]);
  ctx.supplies.sendShaders(drawer, planet.lampsToCome);

  // The sky, and all that can be broken.
  const sky = new CellPanorama({ ...planet, compact });
  const fallingCells = new FallingCells({
    ...planet,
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
  const cameras: PlanetCameras = new PlanetCameras({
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
  const gunnery = new PlanetGunnery({ ...planet, cameras, targetSearch });
  const laser = createPlanetLaser({ ...planet, targetSearch, blasts, director });

  // What stands about becomes breakable.
  adoptBiologicalProps({ interactables, metabolism, activities, fauna, devourer });
  const neurons = new NeuralGrove({ ...planet, interactables });
  const roots = [organelles.root, biostructures.root, landscape.root];
  adoptDecorativeBiology({ interactables, ecology, terrain, roots, targets: targetSearch.list(false) });
  new SceneProps({ interactables, landscape, ecology });
  const clearings = [...activities.pads(), ...raiders.entities.map(({ pos }) => pos)];
  const planetNature = compact ? new CellPlanetNature({ ...planet, interactables }, clearings) : null;
  const renderChunks = new CellRenderChunks({ ...planet, planetNature });

  // After the world itself: life motion, circulation, fauna, activities.
  const reacting = { ...planet, director, traffic, targetSearch };
  bus.listen(mist, { event: (heard) => reactTo(heard, reacting) }, lifeMotion, circulation, fauna, activities);

  for (const { visitMovers } of [effects, traffic, raiders, fauna, fallingCells]) drawer.movers.addEach(visitMovers);
  for (const { g } of [...enemies.entities, ...activities.enemies.entities]) drawer.movers.add(g);
  drawer.movers.add(devourer.softRoot);
  const seen = { ...planet, cameras, sky, planetNature, renderChunks };
  const { material } = ground.membrane;
  const dress =
    terrain.topography && material instanceof LivingGround
      ? new DaylightDress({ ...seen, pumps }, terrain.topography, material)
      : null;
  const standing = [landscape, ecology, pumps, traffic, neurons].flatMap(({ root }) => root.children);
  const beyondHorizon = new BeyondHorizon([...standing, ...raiders.entities.map(({ g }) => g)]);
  const frame = new PlanetFrame({ ...seen, dress, beyondHorizon, circulation, gunnery, laser, raiders });
  const told = { gunnery, cameras, laser, raiders, activities, pumps, traffic, devourer };
  // Last, so that a construction that fails leaves nothing on the page.
  const hud = new PlanetHud({ ...planet, ...told });
  const hitWorld = { player, scene, physics, combatFx: effects, moduleFX: mist.fx, blast };

  return {
    ...planet,
    ...told,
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
