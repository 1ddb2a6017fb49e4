import { Matrix4 } from 'three';
import { Fields } from '../../flat-world/ground/drawing/fields';
import { LandMap } from '../../flat-world/ground/drawing/land-map';
import { LandscapeMicrodetails } from '../../flat-world/ground/drawing/landscape-microdetails';
import { FLAT_SPACE } from '../../flat-world/ground/drawing/map-space';
import { Meadow } from '../../flat-world/ground/drawing/meadow';
import { ShadeMap } from '../../flat-world/ground/drawing/shade-map';
import { TerrainTiles } from '../../flat-world/ground/drawing/terrain-tiles';
import { isBuilding } from '../../flat-world/scenery/building-view';
import { FarShadows } from '../../flat-world/scenery/far-shadows';
import { LandFlora } from '../../flat-world/scenery/land-flora/land-flora';
import { farLayer, nearLayer } from '../../flat-world/scenery/land-flora/layers';
import { Tree } from '../../flat-world/scenery/tree';
import { OpenGround } from '../../flat-world/sites/open-ground';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';
import { TO_SUN } from '../frame/drawing/sky-follow';
import type { FlatGame } from './flat-game';

const DETAIL_ROOM = 2; // m
const RAIL_ROOM = 10; // m
/** How far bushes and stones are seen, by quality level (m), and in what share of that the finer plants. */
const UNDERGROWTH = { reach: [48, 115, 155], fineReach: 0.66 } as const;

/** The drawn ground, made of the land as it is after everything was graded into it. */
export function composeDrawnGround(game: FlatGame): void {
  const { session, stage, terrain, places } = game;
  game.groundLook = {
    grain: stage.surfaceTexture,
    land: new LandMap(terrain, TO_SUN),
    shade: new ShadeMap(terrain, TO_SUN),
    fields: new Fields(session.seed),
    tankFrame: new Matrix4(),
  };
  game.tiles = new TerrainTiles(stage.scene, { ...terrain.tileGrid(), grain: game.groundLook });
  game.tiles.fitShader(game.quality.level);
  game.microdetails = new LandscapeMicrodetails(stage.scene, {
    profile: session.contentProfile,
    seed: session.seed,
    height: (x, z) => terrain.terrainHeight(x, z),
    normal: (x, z) => terrain.terrainNormal(x, z),
    allowed: (x, z) => terrain.railDistance(x, z) > RAIL_ROOM && places.isFreeSpot(x, z, DETAIL_ROOM),
  });
  game.water.mirror(game.groundLook.land);
  terrain.followers.landMap = game.groundLook.land;
  terrain.followers.tiles = game.tiles;
  terrain.followers.microdetails = game.microdetails;
}

/** Once everything stands. */
export function composeFarShadows(game: FlatGame): void {
  const standing = game.registry.entities.filter(
    (entity): entity is Tree | DestructibleStructure => entity instanceof Tree || isBuilding(entity),
  );
  game.farShadows = new FarShadows(game.groundLook.shade, standing);
}

/** Grass and undergrowth on what is left open once everything stands. */
export function composeGrowth(game: FlatGame): void {
  const { session, stage, terrain, places, registry } = game;
  const { seed } = session;
  const { land, fields, tankFrame } = game.groundLook;
  const ground = new OpenGround(terrain, places, registry.entities);
  game.openGround = ground;
  const isGrassless = (x: number, z: number): boolean => ground.isCovered(x, z) || fields.isSown(x, z);
  game.meadow = new Meadow(stage.scene, seed, terrain, isGrassless, tankFrame);
  terrain.followers.meadow = game.meadow;

  game.flora = new LandFlora({
    layers: [nearLayer(UNDERGROWTH.reach, UNDERGROWTH.fineReach), farLayer(UNDERGROWTH.reach)],
    seed,
    space: FLAT_SPACE,
    grid: terrain,
    land,
    fields,
    time: game.water.time,
    isCovered: (x, z) => ground.isCovered(x, z) || ground.isInYard(x, z),
    isKeptLow: (x, z) => ground.isClearing(x, z),
  });
  stage.scene.add(game.flora.root);
  terrain.followers.flora = game.flora;
}
