/*
 * Builds the whole globe and ties its parts together. Land comes first, then gunnery, driver,
 * cameras and replay, then the host record through which the battle reaches them, and last the
 * battle, laser, wreck, frame and panels. Parts that need each other are joined by functions that
 * look up the later one when called, so none of these may be called while the globe is still being
 * put together. `status` is one object shared by all, and its changes are seen everywhere.
 */
import { Scene, Vector3 } from 'three';
import { performanceProfileFor } from '../../catalogues/device-profiles';
import type { GlobeContext } from '../../engine/contracts/world-context';
import { NuclearLaser, SceneDrawer, SpawnProtection } from '../../engine/library';
import { pushBounded } from '../../math/lists';
import { TankOnSphere, trackSolePoints, withTank } from '../planet-trajectory';
import { PlayerWreck } from './battle/player-wreck';
import { GlobeEnvironment } from './environment/globe-environment';
import { GlobeSurface } from './ground/globe-surface';
import { GlobeActivities } from './hud/globe-activities';
import { GlobeHud } from './hud/globe-hud';
import { ArcadeGlobePhysics } from './physics/arcade-globe-physics';
import { GlobeReplay } from './replay/globe-replay';
import { GlobeCameras } from './view/globe-cameras';
import { GlobeFrame } from './view/globe-frame';
import { GlobeGunnery } from './view/globe-gunnery';
import type { BuildBattle, GlobeBattle, GlobeEvent, GlobeHost, GlobeStatus } from './world/collaborators';
import { GlobeDriver } from './world/globe-driver';

export type Globe = ReturnType<typeof buildGlobe>;

/** Nobody attacks a tank that has just arrived, s. */
const PROTECTION = 6;
const KEPT_EVENTS = 80;
/** The patch under the tank is fine on every device, m. */
const VEHICLE_TERRAIN_STEP = 1.5;

/** Ground, physics and light: the globe before anything stands on it. */
function buildLand(ctx: GlobeContext) {
  // Spreading the land into other records copies the reference only, so this object must be
  // changed in place and not replaced.
  const status: GlobeStatus = { active: false, disposed: false, clock: 0, ticks: 0 };
  const performanceProfile = performanceProfileFor(ctx.mobileDevice);
  const { fixedDt, terrainStep, terrainMaxStep } = performanceProfile;
  const scene = new Scene();
  scene.name = 'arcade-globe';
  const surface = new GlobeSurface({ snapshot: ctx.originalWorld, radius: ctx.radius });
  const { x, z, yaw } = surface.sourceSpawn;
  const physics = withTank(
    new ArcadeGlobePhysics({
      surface,
      spec: { ...ctx.spec, ...trackSolePoints(ctx.player.t) },
      normal: surface.spawnSite.normal,
      forward: surface.chart.heading(x, z, yaw),
      fixedDt,
      terrainStep,
      terrainMaxStep,
      vehicleTerrainStep: VEHICLE_TERRAIN_STEP,
    }),
  );
  const environment = new GlobeEnvironment({ scene, surface, ctx });
  const { player, supplies } = ctx;
  const drawer = new SceneDrawer({ scene, player, physics, tankPaint: supplies.tankPaint, sun: environment.sun });
  return { ctx, player, status, performanceProfile, scene, surface, physics, environment, drawer, eye: new Vector3() };
}

/** Puts the globe together. Gun, cameras and replay come before the battle that they watch, the panels last. */
export function buildGlobe(ctx: GlobeContext, buildBattle: BuildBattle, updatePrediction: () => void) {
  const land = buildLand(ctx);
  const { player, status, scene, surface, physics, environment } = land;
  const protection = new SpawnProtection();
  protection.arm(PROTECTION);
  protection.anchorAt(physics.rootPosition(new Vector3()));
  const events: GlobeEvent[] = [];
  // The record is spread last, so a time of its own overrides the clock.
  const event = (record: GlobeEvent): void => void pushBounded(events, { time: status.clock, ...record }, KEPT_EVENTS);

  // `built` is a constant set further down: calling this before `buildBattle` has returned throws.
  // Those who get it must keep the function and ask later.
  const battle = (): GlobeBattle => built;
  const tank = new TankOnSphere(physics, player);
  const gunnery = new GlobeGunnery({ ...land, tank, battle });
  const { gun, solver, preview } = gunnery;
  const driver = new GlobeDriver({ ctx, physics, tank, gun });
  const cameras: GlobeCameras = new GlobeCameras({
    ...land,
    tank,
    gun,
    battle,
    // `hud`, `replay` and `laser` don't exist yet either. The cameras may call these functions
    // only once the globe is complete.
    panel: () => hud.atlasPanel,
    isReplaying: () => replay.active,
    atlasShown(open) {
      // Opening the atlas stops a laser under way before the panels are shown anew.
      if (open) laser.cancel('atlas');
      hud.showPanels();
    },
  });
  const replay: GlobeReplay = new GlobeReplay({ ...land, cameras, battle, cancelLaser: (why) => laser.cancel(why) });

  // What is dug while the content is built is no news to it.
  let content: GlobeBattle['content'] | undefined;
  // One edit of the ground has to reach physics, the drawn mesh, the environment and the content,
  // or they would disagree about where the ground is. The aim preview comes last, when the rest is
  // up to date.
  surface.onEdit = (edit) => {
    physics.terrainChanged(edit.normal, edit.radius);
    surface.updateGeometry(environment.groundMesh.geometry, edit);
    environment.terrainChanged(edit);
    content?.terrainChanged?.(edit);
    preview.aimChanged();
  };

  // What the battle may use. The replay's functions are passed on without their object, so they
  // have to stay bound to it.
  const host: GlobeHost = {
    ...land,
    gun,
    atlas: cameras.atlas,
    locations: cameras.locations,
    event,
    markBlast: replay.markBlast,
    markReplay: replay.markReplay,
    supportCollapse: replay.supportCollapse,
    partFalls: replay.partFalls,
    hostile: () => protection.allowsAttack(),
    // The player's own shot ends his protection, so enemies may attack from then on.
    shot(heavy = false) {
      protection.clear();
      ctx.shot(heavy);
      content?.shot();
    },
    shake: (strength) => cameras.director.shake(strength),
    keepGunOn: (point) => solver.follow(point),
    syncTank: () => driver.syncTank(),
    // After a jump the driver is told, and the chase camera is marked as not ready, so that
    // neither goes on from the old place.
    tankWasMoved() {
      driver.jumped();
      cameras.chase.ready = false;
    },
    atlasAction: (action, value) => cameras.atlasMode.action(action, value),
    startActivity: (id) => activities.start(id),
  };
  // The laser's.
  const lampsToCome = ctx.quality() > 0 ? 1 : 0;
  // In three.js the number of lights is part of a shader program, so the lamp still to be added is
  // announced in advance. At quality 0 none is.
  ctx.supplies.sendShaders(land.drawer, lampsToCome);
  const built = buildBattle(host);
  // Again, because the battle has meanwhile put its own things into the scene.
  ctx.supplies.sendShaders(land.drawer, lampsToCome);
  const { combatRuntime: combat, entry } = built;
  // From here on the content hears of edits to the ground; those made while it was being built
  // went past it.
  content = built.content;
  if (entry) driver.face(entry.forward);

  // The beam starts at the player's own gun and would otherwise meet his tank first. One record
  // serves all the queries.
  const beam = { ignoreEntity: player };
  const laser: NuclearLaser = new NuclearLaser(
    {
      scene,
      ctx,
      player,
      physics,
      event,
      launch: () => gun.peek(),
      contact: (from, to) => combat.contact(from, to, beam),
      // A getter, since `status.active` is still false here: a plain value would stay false for
      // good.
      get active() {
        return status.active;
      },
    },
    {
      onPulse(pulse) {
        // The replay is marked before the pulse does its damage.
        replay.recorder.mark(new Vector3(...pulse.position));
        combat.fireNuclearPulse(pulse);
      },
    },
  );
  const wreck = new PlayerWreck({ ...land, tank, combat });
  const frame = new GlobeFrame({ ...land, cameras, content, line: preview.line, laser, updatePrediction });
  const activities: GlobeActivities = new GlobeActivities({ ctx, sites: surface.sites, content, combat });
  const hud: GlobeHud = new GlobeHud({ ...land, tank, cameras, content, activities, replay });
  /** What hit feedback and the modules' smoke ask of a world. */
  const hitWorld = {
    player,
    scene,
    physics,
    combatFx: combat.projectileFX,
    explode: combat.explode,
  };
  // Where names coincide, the battle's entries replace the land's, and those listed below replace
  // both.
  return {
    ...land,
    ...built,
    protection,
    events,
    tank,
    gunnery,
    driver,
    cameras,
    replay,
    laser,
    wreck,
    frame,
    activities,
    hud,
    hitWorld,
  };
}
