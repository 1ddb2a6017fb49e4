import { type Mesh, Scene, type Vector3 } from 'three';
import { type DevicePerformanceProfile, performanceProfileFor } from '../../../catalogues/device-profiles';
import type { PlayerRecord } from '../../../engine/contracts/player-record';
import type { SurfaceFrame } from '../../../engine/contracts/spherical-surface';
import type { CellPlanetContext } from '../../../engine/contracts/world-context';
import { type NuclearLaser, SceneDrawer } from '../../../engine/library';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { type CellBodyRig, type CellLightRig, createMembraneArt, type MembraneArt } from '../../cell-creatures';
import {
  buildPlanetLocations,
  CELL_PLANET_DEFAULTS,
  createPlanetTerrain,
  isLightweightDetail,
  type PlanetDetail,
  type PlanetLocations,
  PlanetPhysics,
  type PlanetShotCamera,
  type PlanetTerrain,
  TankOnSphere,
  trackSolePoints,
  type WithTank,
  withTank,
} from '../../planet-trajectory';
import { CellRenderChunks } from '../surface/chunks/render-chunks';
import { CellPlanetProps } from '../surface/colliders/cell-planet-props';
import { CellPlanetEcology } from '../surface/encounters/cell-planet-ecology';
import { CellPlanetEnemies } from '../surface/encounters/cell-planet-enemies';
import type { CellGroundImpact } from '../surface/falling-cells/cell-manager';
import { FallingCells } from '../surface/falling-cells/falling-cells';
import { CellPlanetEffects } from '../surface/fragments/cell-planet-effects';
import { CellPlanetBiogeography } from '../surface/land/biogeography';
import { CellPlanetLandscape } from '../surface/land/landscape';
import { CellPlanetNature } from '../surface/land/nature';
import { CellPlanetLifeMotion } from '../surface/motion/life-motion';
import { CellPlanetHazards } from '../surface/organelles/cell-planet-hazards';
import { CellPlanetMetabolism } from '../surface/organelles/cell-planet-metabolism';
import {
  buildOrganellePlan,
  CellPlanetOrganelles,
  type OrganellePlan,
} from '../surface/organelles/cell-planet-organelles';
import { CellInteractables } from '../surface/props/cell-interactables';
import { NeuralGrove } from '../surface/props/neural-grove';
import { SceneProps } from '../surface/props/scene-props';
import type { ContactHit, ShotTarget } from '../surface/shot-target';
import type { WorldEvent } from '../surface/world-event';
import { CellPlanetBiostructures } from './biostructures/cell-planet-biostructures';
import { adoptBiologicalProps, adoptDecorativeBiology } from './combat/adoption';
import { type BlastOptions, type CellBlastRecord, PlanetBlasts } from './combat/blasts';
import { strikeGround } from './combat/cell-impact';
import { encounterOptions } from './combat/encounters';
import { EventBus } from './combat/event-bus';
import { reactTo } from './combat/event-reactions';
import { forceField } from './combat/force-field';
import { createPlanetLaser } from './combat/laser';
import { ShellStrikes } from './combat/shell-strikes';
import { type ContactOptions, PlanetTargets } from './combat/targets';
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
import { decorExcluded, floatNeighbours, plantGlobalArt } from './view/decor';
import { lightPlanet } from './view/lights';
import { MembraneGround } from './view/membrane-ground';
import { CellPanorama } from './view/panorama';
import { PlanetCameras } from './view/planet-cameras';
import { PlanetPicture } from './view/planet-picture';
import { ShotMist } from './view/shot-mist';

export interface PlanetConfiguration {
  /** m */
  readonly radius: number;
  readonly detail?: PlanetDetail | null;
}

/**
 * Everything that the planet consists of, built in one fixed order. Each manager is handed this record and declares the
 * few members that it reads: while it is built, only those above it exist.
 */
export class CellPlanet {
  /** The player is here. */
  active = false;
  /** s, and the steps that have run. */
  clock = 0;
  ticks = 0;

  readonly player: PlayerRecord;
  readonly performanceProfile: DevicePerformanceProfile;
  readonly radius: number;
  readonly compact: boolean;
  readonly detail: PlanetDetail;
  readonly scene = new Scene();
  readonly bus: EventBus = new EventBus(this);

  readonly locations: PlanetLocations;
  readonly terrain: PlanetTerrain;
  readonly physics: WithTank<PlanetPhysics>;
  readonly tank: TankOnSphere;
  readonly organellePlan: readonly OrganellePlan[];
  readonly biogeography: CellPlanetBiogeography;

  readonly ground: MembraneGround;
  readonly lightRig: CellLightRig;
  readonly drawer: SceneDrawer;
  /** Flora that would be streamed round the tank; no planet has any yet. */
  readonly art: MembraneArt;
  readonly globalArt: MembraneArt;
  readonly neighbours: CellBodyRig[];
  readonly landscape: CellPlanetLandscape;

  readonly gunnery: PlanetGunnery;
  readonly driver: PlanetDriver;
  readonly cameras: PlanetCameras;
  readonly targetSearch: PlanetTargets;
  readonly blasts: PlanetBlasts;
  readonly strikes: ShellStrikes;
  readonly mist: ShotMist;

  readonly effects: CellPlanetEffects;
  readonly organelles: CellPlanetOrganelles;
  readonly props: CellPlanetProps;
  readonly ecology: CellPlanetEcology;
  readonly enemies: CellPlanetEnemies;
  readonly hazards: CellPlanetHazards;
  readonly metabolism: CellPlanetMetabolism;
  readonly lifeMotion: CellPlanetLifeMotion;

  readonly biostructures: CellPlanetBiostructures;
  readonly raiders: CellPlanetRaiders;
  readonly fauna: CellPlanetFauna;
  readonly activities: FrontierActivities;

  readonly pumps: CellPlanetPumps;
  readonly traffic: CellPlanetTraffic;
  readonly circulation: CellCirculation;
  readonly devourer: Devourer;

  readonly sky: CellPanorama;
  readonly fallingCells: FallingCells;
  readonly interactables: CellInteractables;
  readonly laser: NuclearLaser;
  readonly neurons: NeuralGrove;
  readonly sceneProps: SceneProps;
  /** Only the compact planet has it. */
  readonly planetNature: CellPlanetNature | null;
  readonly renderChunks: CellRenderChunks;
  readonly picture: PlanetPicture;
  readonly hud: PlanetHud;

  constructor(
    readonly ctx: CellPlanetContext,
    { radius, detail: wanted }: PlanetConfiguration = CELL_PLANET_DEFAULTS,
  ) {
    const { player, seed, supplies } = ctx;
    const { scene } = this;
    const compact = isLightweightDetail(radius, wanted);
    const detail = compact ? 'lightweight' : 'detailed';
    this.player = player;
    this.performanceProfile = performanceProfileFor(ctx.mobileDevice);
    this.radius = radius;
    this.compact = compact;
    this.detail = detail;
    scene.name = 'cell-planet';

    // Ground and physics.
    const locations = buildPlanetLocations({ radius, seed, detail });
    const terrain = createPlanetTerrain({ radius, seed, locations });
    const { terrainStep, terrainMaxStep, vehicleTerrainStep, fixedDt } = this.performanceProfile;
    const spec = { ...ctx.spec, ...trackSolePoints(player.t) };
    const physics = withTank(
      new PlanetPhysics({ terrain, spec, terrainStep, terrainMaxStep, vehicleTerrainStep, fixedDt }),
    );
    this.locations = locations.setTerrain(terrain);
    this.terrain = terrain;
    this.physics = physics;
    this.tank = new TankOnSphere(physics, player);
    this.organellePlan = buildOrganellePlan({ layout: locations });
    this.biogeography = new CellPlanetBiogeography(this, { limit: compact ? 4 : 12 });

    // What is seen of the bare planet.
    this.ground = new MembraneGround(this);
    this.lightRig = lightPlanet(this);
    this.drawer = new SceneDrawer({ scene, player, physics, tankPaint: supplies.tankPaint, sun: this.lightRig.sun });
    this.art = createMembraneArt({ scene, entries: [], count: 0, particles: false });
    this.globalArt = plantGlobalArt(this);
    this.neighbours = floatNeighbours(this);
    const quality = ctx.quality();
    this.landscape = new CellPlanetLandscape({
      scene,
      layout: locations,
      terrain,
      seed,
      quality,
      embeddedGroundTint: true,
    });

    // The player's means. They ask the managers only in play.
    this.gunnery = new PlanetGunnery(this);
    this.driver = new PlanetDriver({ ctx, physics, locations, tank: this.tank, gun: this.gunnery.gun });
    this.cameras = new PlanetCameras(this);
    this.targetSearch = new PlanetTargets(this);
    this.blasts = new PlanetBlasts(this);
    this.strikes = new ShellStrikes(this);
    this.mist = new ShotMist(scene, terrain);
    this.bus.listen(this.mist);

    // Life on the surface.
    this.effects = new CellPlanetEffects(this);
    this.organelles = new CellPlanetOrganelles({ scene, layout: locations, onEvent: (event) => this.event(event) });
    this.props = new CellPlanetProps(physics, this.organelles);
    this.ecology = new CellPlanetEcology(this);
    this.enemies = new CellPlanetEnemies(encounterOptions(this));
    this.ecology.attach(this.enemies);
    this.hazards = new CellPlanetHazards(this);
    this.metabolism = new CellPlanetMetabolism(this);
    this.lifeMotion = new CellPlanetLifeMotion(this);

    // The frontier.
    const frontier = { limit: clamp(ctx.frontierLimit, 1, MOST_REGIONS), introRegion: buildFrontierIntroRegion(this) };
    this.biostructures = new CellPlanetBiostructures(this, { limit: compact ? 0 : frontier.limit });
    this.props.addSource(this.biostructures);
    this.raiders = new CellPlanetRaiders(this, frontier);
    this.fauna = new CellPlanetFauna(this, frontier);
    this.activities = new FrontierActivities(this, encounterOptions(this), frontier);

    // Currents and threats. The carriers' route rises over the colliders that are on offer before it.
    this.pumps = new CellPlanetPumps(this, { limit: compact ? 1 : 2 });
    this.props.addSource(this.pumps);
    const line = compact ? { limit: 2, startPhase: 0.8 } : { limit: 6, startPhase: 0.127 };
    this.traffic = new CellPlanetTraffic(this, ctx.circulationPilot ? { ...line, limit: 1 } : line);
    this.circulation = new CellCirculation(this);
    this.devourer = new Devourer(this, { placement: compact ? COMPACT_PLACEMENT : undefined });
    this.props.addSource(this.devourer);
    physics.environmentAcceleration = forceField([this.circulation, this.pumps, this.devourer]);

    // The sky, and all that can be broken.
    this.sky = new CellPanorama(this);
    this.fallingCells = new FallingCells(this);
    const { propRadius, propBodies } = this.performanceProfile;
    this.interactables = new CellInteractables(this, { radius: propRadius, maxBodies: propBodies });
    this.props.addSource(this.interactables);
    for (const source of [this.interactables, this.fallingCells, this.effects]) this.props.addContactSource(source);
    this.laser = createPlanetLaser(this);
    adoptBiologicalProps(this);
    this.neurons = new NeuralGrove(this);
    adoptDecorativeBiology(this);
    this.sceneProps = new SceneProps(this);
    const clearings = [...this.activities.pads(), ...this.raiders.entities.map(({ pos }) => pos)];
    this.planetNature = compact ? new CellPlanetNature(this, clearings) : null;
    this.renderChunks = new CellRenderChunks(this);

    physics.projectileContact = (from, to, round) => this.contact(from, to, round);
    physics.onProjectileContact = (round, contact) => this.strikes.resolveContact(round, contact);
    // After the world itself: life motion, circulation, fauna, activities.
    this.bus.listen({ event: (event) => reactTo(event, this) });
    this.bus.listen(this.lifeMotion, this.circulation, this.fauna, this.activities);
    this.picture = new PlanetPicture(this);
    // Last, so that a construction that fails leaves nothing on the page.
    this.hud = new PlanetHud(this);
  }

  get membrane(): Mesh {
    return this.ground.membrane;
  }

  get shotCamera(): PlanetShotCamera {
    return this.cameras.shotCamera;
  }

  frame(out?: SurfaceFrame): SurfaceFrame {
    return this.tank.frame(out);
  }

  event(event: WorldEvent): void {
    this.bus.send(event);
  }

  /** A new list. The transient ones are the props near the tank and the loose pieces. */
  targets(withTransient = true): ShotTarget[] {
    return this.targetSearch.list(withTransient);
  }

  contact(from: Vector3, to: Vector3, options?: ContactOptions): ContactHit | null {
    return this.targetSearch.contact(from, to, options);
  }

  /** False for an id that has gone off already. */
  blast(point: Readonly<Point3>, options?: BlastOptions): CellBlastRecord | false {
    return this.blasts.blast(point, options);
  }

  onCellGroundImpact(impact: CellGroundImpact): void {
    strikeGround(this, impact);
  }

  decorExcluded(point: Readonly<Point3>): boolean {
    return decorExcluded(this, point);
  }
}
