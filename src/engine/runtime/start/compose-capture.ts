import { captureOriginalWorld } from '../../flat-world/capture/original-world-capture';
import { GROUND_KINDS } from '../../flat-world/ground/ground-materials';
import type { FlatGame } from './flat-game';

/** Writes the finished map down when a globe is to be made from it. Must not touch the map's random stream. */
export function composeCapture(game: FlatGame): void {
  const { session, recording, random, terrain, places, registry, placement, player, arcade } = game;
  if (!session.arcadeGlobeMap) return;
  const rngState = random.state();
  game.originalWorld = captureOriginalWorld({
    profile: session.contentProfile,
    seed: session.seed,
    segments: terrain.segments,
    depthSegments: terrain.depthSegments,
    cell: terrain.cell,
    heights: terrain.heights,
    baselineHeights: terrain.baselineHeights,
    faceColors: terrain.faces.colours,
    groundKinds: terrain.groundKinds,
    groundProperties: terrain.groundProperties,
    groundKindNames: GROUND_KINDS,
    spawn: {
      ...placement.lastSpawn,
      position: player.pos,
      yaw: player.yaw,
      originalTankSpawn: placement.homeSpawn,
    },
    reservations: places.reservations,
    roads: places.roads,
    rail: terrain.railRoute,
    railProfile: terrain.straightRail.profile,
    puddles: places.puddles,
    sites: places.sites,
    frontierSites: places.frontierSites,
    villages: places.villages,
    guards: places.guards,
    boundary: game.boundary,
    tsarMountain: terrain.mountain,
    entities: [...registry.entities, ...registry.enemyTanks],
    decor: recording.decor,
    groups: {
      spaceport: places.spaceport,
      pocketPort: places.pocketPort,
      cableway: places.cableway,
      silo: places.silo,
      coop: game.coop,
      airship: game.airship,
      physicalYard: game.yard,
      underworldGate: game.gate,
      arcade,
      train: arcade.train,
      rockslide: arcade.slide,
      mountainSlide: arcade.sourceSlides.find((slide) => slide !== arcade.slide),
    },
    factoryRecords: recording.factories,
    // The start populates the map once.
    sourceState: { rngState, generationCount: 1, worldBodies: game.physics.world.bodies.length, mode: session.mode },
  });
  recording.stop();
  if (random.state() !== rngState) throw new Error('Original-world capture consumed the gameplay RNG');
}
