import { LandscapeMicrodetails } from '../../flat-world/ground/drawing/landscape-microdetails';
import { Meadow } from '../../flat-world/ground/drawing/meadow';
import { TerrainTiles } from '../../flat-world/ground/drawing/terrain-tiles';
import { BuiltGround } from '../../flat-world/scenery/built-ground';
import { NatureProp } from '../../flat-world/scenery/nature-prop';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import { createAfterStep } from '../frame/after-step';
import { BanterFeed } from '../frame/banter-feed';
import { ChaseCamera } from '../frame/chase-camera';
import { DrawnTank } from '../frame/drawn-tank';
import { FrameLoop } from '../frame/frame-loop';
import { FrameReadout } from '../frame/frame-readout';
import { QualityControl } from '../frame/quality-control';
import { ReplayView } from '../frame/replay-view';
import { ShellCamera } from '../frame/shell-camera';
import { SkyFollow } from '../frame/sky-follow';
import { SurfaceCulling } from '../frame/surface-culling';
import { SurfaceView } from '../frame/surface-view';
import { UnseenShadows } from '../frame/unseen-shadows';
import { CellPortal } from '../layers/cell-portal';
import type { FlatGame } from './flat-game';

const DETAIL_ROOM = 2; // m
const RAIL_ROOM = 10; // m
/** Of the rails' gravel, from their middle, m. */
const RAIL_BED = 3.4;

/** The drawn ground, made of the land as it is after everything was graded into it. */
export function composeDrawnGround(game: FlatGame): void {
  const { session, stage, terrain, places } = game;
  game.tiles = new TerrainTiles(stage.scene, { ...terrain.tileGrid(), grain: stage.surfaceTexture });
  game.microdetails = new LandscapeMicrodetails(stage.scene, {
    profile: session.contentProfile,
    seed: session.seed,
    height: (x, z) => terrain.terrainHeight(x, z),
    normal: (x, z) => terrain.terrainNormal(x, z),
    allowed: (x, z) => terrain.railDistance(x, z) > RAIL_ROOM && places.isFreeSpot(x, z, DETAIL_ROOM),
  });
  terrain.followers.tiles = game.tiles;
  terrain.followers.microdetails = game.microdetails;
}

/** Grass on what is left open once everything stands. */
export function composeMeadow(game: FlatGame): void {
  const { session, stage, terrain, places, registry } = game;
  const built = new BuiltGround(terrain.half, terrain.halfZ, (x, z) => terrain.terrainHeight(x, z));
  for (const entity of registry.entities) {
    const isBuilding = entity instanceof DestructibleStructure && !(entity instanceof NatureProp);
    if (isBuilding && entity.body.mass === 0) built.add(entity);
  }
  const isInMud = (x: number, z: number): boolean =>
    places.puddles.some((pool) => Math.hypot((x - pool.x) / pool.rx, (z - pool.z) / pool.rz) < 1.05);
  game.meadow = new Meadow(
    stage.scene,
    session.seed,
    terrain,
    (x, z) => built.isBuilt(x, z) || terrain.railDistance(x, z) < RAIL_BED || isInMud(x, z),
    game.tiles.tankFrame,
  );
  terrain.followers.meadow = game.meadow;
}

/** Cameras, picture and the loop that runs the game. */
export function composeFrame(game: FlatGame): void {
  const { host, session, stage, quality, player, registry, frame, view, input, run, physics, terrain, layers } = game;
  const { renderer, camera } = stage;
  const { page } = host;
  game.culling = new SurfaceCulling({
    stage,
    quality,
    player,
    registry,
    trackHealth: game.combat.trackDamage.health,
    tiles: game.tiles,
    trees: game.trees,
    props: game.props,
    buildings: game.buildings,
    microdetails: game.microdetails,
    meadow: game.meadow,
    boundary: game.boundary,
  });
  game.qualityControl = new QualityControl({
    host,
    mobileDevice: session.mobileDevice,
    stage,
    quality,
    combatEffects: game.shotEffects,
    culling: game.culling,
    half: terrain.half,
  });
  const chassis = () => physics.tank as NonNullable<typeof physics.tank>;
  const replayView = new ReplayView({
    page,
    renderer,
    camera,
    recorder: game.replay,
    height: (x, z) => terrain.heightWithDeck(x, z),
  });
  game.shellCamera = new ShellCamera({
    camera,
    frame,
    input,
    view,
    run,
    physics,
    orbit: game.shotOrbit,
    rounds: game.combat.projectiles.projectiles,
  });
  const surface = new SurfaceView({
    page,
    stage,
    frame,
    view,
    run,
    player,
    tank: new DrawnTank(player, chassis),
    rounds: game.combat.projectiles,
    chase: new ChaseCamera({ camera, frame, player, view, run, physics, ground: terrain, random: game.random }),
    shell: game.shellCamera,
    sky: new SkyFollow(stage),
    culling: game.culling,
    unseen: new UnseenShadows(registry),
    replay: replayView,
    aimPreview: game.aimPreview,
    crosshair: game.crosshair,
    water: game.water,
    meadow: game.meadow,
    shadows: game.shadows,
    markers() {
      game.missions.render(camera);
      game.firstMinute?.project(camera);
    },
  });
  const portal = new CellPortal({
    page,
    mode: session.mode,
    layers,
    player,
    input,
    run,
    enterCellWorld: () => game.travel.enterCellWorld(),
  });
  layers.afterStep = createAfterStep({
    layers,
    timers: [game.feed, game.combat.hitReport, game.score, game.gear],
    run,
    observeMission: (dt) => game.missions.update(dt),
    portal,
  });
  const banter = new BanterFeed({
    banter: game.banter,
    camera,
    layers,
    run,
    view,
    frame,
    player,
    enemyTanks: registry.enemyTanks,
    ground: (x, z) => terrain.heightWithDeck(x, z),
    replaying: () => game.flatReplay.active,
  });
  game.frameLoop = new FrameLoop({
    host,
    renderer,
    camera,
    frame,
    run,
    layers,
    stepSurface: game.surfaceStep.step,
    surface,
    replay: replayView,
    particles: game.effects.particles,
    readout: new FrameReadout({
      page,
      renderer,
      quality,
      fragments: () => game.combat.debrisPool.items.length,
    }),
    hud: game.hud,
    slowDevice: game.slowDevice,
    wide: session.contentProfile.frontier,
    updateBanter: banter.update,
  });
}
