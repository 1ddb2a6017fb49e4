import { LandscapeMicrodetails } from '../../flat-world/ground/drawing/landscape-microdetails';
import { Meadow } from '../../flat-world/ground/drawing/meadow';
import { TerrainTiles } from '../../flat-world/ground/drawing/terrain-tiles';
import { BuiltGround } from '../../flat-world/scenery/built-ground';
import { NatureProp } from '../../flat-world/scenery/nature-prop';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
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
