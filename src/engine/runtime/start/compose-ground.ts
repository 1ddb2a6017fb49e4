import { TerrainPhysics } from '../../combat/tank/terrain-physics';
import { FlatLand } from '../../flat-world/ground/flat-land';
import { WaterSheet } from '../../flat-world/ground/water/water-sheet';
import { createWaterMaterial } from '../../flat-world/ground/water/water-surface';
import { WorldPlaces } from '../../flat-world/sites/world-places';
import { BlobShadows } from '../../structures/set-pieces/kit/blob-shadows';
import type { FlatGame } from './flat-game';

/** The land, its water, and the physics that stands on it. */
export function composeGround(game: FlatGame): void {
  const { session, stage } = game;
  game.places = new WorldPlaces();
  game.terrain = new FlatLand({
    profile: session.contentProfile,
    seed: session.seed,
    noise: game.noise,
    puddles: game.places.puddles,
  });
  const { heights, segments, half, cell, depthSegments, halfZ } = game.terrain;
  game.physics = new TerrainPhysics(heights, segments, half, cell, depthSegments, halfZ);
  game.physics.links.max = session.touchMode ? 8 : 16;
  game.terrain.followers.physics = game.physics;
  game.water = createWaterMaterial(game.terrain, game.quality);
  game.terrain.followers.water = game.water;
  const sheet = new WaterSheet(session.contentProfile, game.water.material, game.terrain);
  game.terrain.followers.waterSheet = sheet;
  game.waterPlane = sheet.mesh;
  stage.scene.add(game.waterPlane);
  game.shadows = new BlobShadows(
    stage.scene,
    (x, z) => game.terrain.terrainHeight(x, z),
    (x, z) => game.terrain.terrainNormal(x, z),
    game.host.makeCanvas,
  );
}
