import { CROSSING_PAD } from '../../../catalogues/landmark-sites';
import type { PointXZ } from '../../../math/vectors';
import type { FlatGround } from '../../flat-world/ground/flat-ground';
import { RAIL_X } from '../../flat-world/ground/rail/straight-rail';
import { BuildingView } from '../../flat-world/scenery/building-view';
import { shadeCrowns } from '../../flat-world/scenery/crown-shade';
import { ForestBatcher } from '../../flat-world/scenery/forest-batcher';
import { NatureProp } from '../../flat-world/scenery/nature-prop';
import { Tree, type TreeContext } from '../../flat-world/scenery/tree';
import { populateWorld } from '../../flat-world/sites/population/populate-world';
import type { PopulationContext } from '../../flat-world/sites/population/population-context';
import { settleMap } from '../../flat-world/sites/population/settle-map';
import { SiteGuards } from '../../flat-world/sites/site-guards';
import { gradeTerrain } from '../../flat-world/sites/terrain-grading';
import { WorldBoundary } from '../../flat-world/sites/world-boundary';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import { findRailCrossings } from '../../structures/sites/rail-crossings';
import type { FlatGame } from './flat-game';

/** Fills the map with everything that stands, grows and drives on it. */
export function composePopulation(game: FlatGame): void {
  const { places } = game;
  populateWorld(populationContext(game));
  game.player.pos.copy(places.start);
  game.pocketPort = places.pocketPort;
  game.frontierPort = places.spaceport;
}

function populationContext(game: FlatGame): PopulationContext {
  const { session, places, stage, registry, random, terrain, physics } = game;
  return {
    profile: session.contentProfile,
    seed: session.seed,
    mode: session.mode,
    firstMinute: game.firstMinute !== undefined,
    random,
    noise: game.noise,
    terrain,
    places,
    scene: stage.scene,
    physics,
    kit: game.kit,
    recording: game.recording,
    registry,
    contexts: game.contexts,
    trees: treeContext(game),
  };
}

function treeContext(game: FlatGame): TreeContext {
  const { session, stage, physics, terrain, registry, battle, effects, sound, player } = game;
  return {
    profile: session.contentProfile,
    seed: session.seed,
    random: game.random,
    scene: stage.scene,
    physics,
    height: (x, z) => terrain.terrainHeight(x, z),
    register: (tree) => void registry.entities.push(tree),
    animate: (tree) => void registry.updatables.push(tree),
    releaseView: (tree) => game.trees?.release(tree),
    detach: battle.detach,
    effects,
    crack: (at) => sound.crack(at.distanceTo(player.pos)),
  };
}

export function composeBoundary(game: FlatGame): void {
  const { half, halfZ, railRoute } = game.terrain;
  game.boundary = new WorldBoundary(game.physics, game.stage.scene, {
    half,
    halfZ,
    height: (x, z) => game.terrain.terrainHeight(x, z),
    railX: RAIL_X,
    closedRail: railRoute !== undefined,
  });
}

/** The last work on the land: level crossings. Then everything finds its final stand. */
export function composeFinalGround(game: FlatGame): void {
  levelCrossings(game);
  settleMap(populationContext(game));
  game.registry.prune();
}

/** Ground so near to the rails stays so far below their deck, m. */
const RAIL_BED = { reach: 7, depth: 0.15 } as const;

/** Levels the ground where roads may cross the railway. */
function levelCrossings({ terrain, places }: FlatGame): void {
  const { railRoute, halfZ } = terrain;
  const crossings = findRailCrossings({
    route: railRoute,
    railX: RAIL_X,
    railHeight: (z) => terrain.railHeight(z),
    halfDepth: halfZ,
    height: (x, z) => terrain.terrainHeight(x, z),
    clear: (x, z, r = 12) => places.isFreeSpot(x, z, r),
  });
  places.crossings.push(...crossings);
  const { length, width, feather } = CROSSING_PAD;
  const padRadius = Math.hypot(length + feather, width + feather);
  for (const crossing of crossings) {
    const { x, y, z } = crossing;
    if (railRoute) gradeTerrain(terrain, places, x, z, y, padRadius, { feather: 0, overRail: true, pad: crossing });
    else gradeTerrain(terrain, places, x, z, y, 9, { feather: 18, overRail: true });
    uncoverRails(terrain, crossing, padRadius);
  }
}

/** A level crossing must not bury rails that climb through it. */
function uncoverRails(terrain: FlatGround, { x, z }: PointXZ, reach: number): void {
  const { railRoute } = terrain;
  const range = terrain.reshape(x, z, reach, (pointX, pointZ, height) => {
    if (terrain.railDistance(pointX, pointZ) > RAIL_BED.reach) return undefined;
    const deck = railRoute?.nearest(pointX, pointZ)?.y ?? terrain.railHeight(pointZ);
    return Math.min(height, deck - RAIL_BED.depth);
  });
  terrain.refresh(...range);
}

/** From now on trees and small props are drawn together. */
export function composeScenery(game: FlatGame): void {
  const { stage, registry } = game;
  const trees = registry.entities.filter((entity) => entity instanceof Tree);
  const props = registry.entities.filter((entity) => entity instanceof NatureProp);
  game.trees = new ForestBatcher(stage.scene, trees, { finish: shadeCrowns });
  game.props = new ForestBatcher(stage.scene, props);
  for (const prop of props) prop.sharedView = game.props;
  const buildings = registry.entities.filter(
    (entity): entity is DestructibleStructure =>
      entity instanceof DestructibleStructure && !(entity instanceof NatureProp) && entity.body.mass === 0,
  );
  game.buildings = new BuildingView(
    stage.scene,
    buildings.filter(({ kind }) => kind !== 'house'),
  );
}

/** The guards of the landmarks. They leave a new player his first minute. */
export function makeSiteGuards(game: FlatGame): SiteGuards | undefined {
  const { session, terrain, places, player } = game;
  if (session.mode === 'tasks' || game.firstMinute) return undefined;
  const count = session.contentProfile.id === 'classic' ? 2 : 3;
  return new SiteGuards({ count, terrain, places, player, spawnEnemy: game.spawnEnemy });
}

/** Puts the player's tank down where the map begins. In the tasks it looks at their yard. */
export function placeFirstTank({ session, places, placement }: FlatGame): void {
  const { start, firstStart, yard } = places;
  const isAtYard = session.mode === 'tasks' && yard !== undefined;
  const target = isAtYard ? yard : { x: start.x, z: start.z + 60 };
  placement.placeTankAtSpawn(target, {
    preferred: start,
    distances: [36, 48, 65, 85, 110, 150],
    lastResort: {
      x: firstStart.x,
      z: firstStart.z,
      yaw: Math.atan2(target.x - firstStart.x, target.z - firstStart.z),
    },
  });
}
