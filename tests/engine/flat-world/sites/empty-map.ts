import { Scene, Vector3 } from 'three';
import type { MapId, PlayMode } from '../../../../src/catalogues/ids';
import { worldProfile } from '../../../../src/catalogues/maps';
import { TerrainPhysics } from '../../../../src/engine/combat/tank/terrain-physics';
import type { GameEntity, Updatable } from '../../../../src/engine/contracts/game-entity';
import type { FrontierContext, TrafficContext } from '../../../../src/engine/contracts/structure-context';
import { climateAt } from '../../../../src/engine/flat-world/ground/climates';
import { FlatLand } from '../../../../src/engine/flat-world/ground/flat-land';
import type { PopulationContext } from '../../../../src/engine/flat-world/sites/population/population-context';
import { WorldPlaces } from '../../../../src/engine/flat-world/sites/world-places';
import { ValueNoise } from '../../../../src/math/noise';
import { GameplayRandom } from '../../../../src/math/random-streams';
import { createMeshKit } from '../../../../src/models/kit/mesh-kit';

const nothing = (): void => {};

/** A map as it is before anything stands on it, with its random stream where the population takes over. */
export function emptyMap(world: MapId, seed: number, mode: PlayMode = 'sandbox', firstMinute = false) {
  const profile = worldProfile(world);
  const random = new GameplayRandom(seed);
  const noise = new ValueNoise(random.range(-500, 500));
  const places = new WorldPlaces();
  const terrain = new FlatLand({ profile, seed, noise, puddles: places.puddles });
  const { heights, segments, half, cell, depthSegments, halfZ } = terrain;
  const physics = new TerrainPhysics(heights, segments, half, cell, depthSegments, halfZ);
  terrain.followers.physics = physics;
  const scene = new Scene();
  const kit = createMeshKit();
  const height = (x: number, z: number): number => terrain.terrainHeight(x, z);
  const registry = { entities: [] as GameEntity[], updatables: [] as Updatable[] };
  const register = (entity: GameEntity): void => void registry.entities.push(entity);
  const shared = {
    scene,
    physics,
    height,
    register,
    detach: nothing,
    reward: nothing,
    message: nothing,
    explode: () => true,
    player: () => new Vector3(),
    ground: height,
    hostile: () => false,
  } as unknown as FrontierContext;
  const traffic = {
    ...shared,
    ...kit.meshKit,
    random: (from: number, to: number) => random.range(from, to),
    randomInt: (from: number, to: number) => random.int(from, to),
    normal: (x: number, z: number, out?: Vector3) => terrain.terrainNormal(x, z, out),
    climate: (x: number, z: number) => climateAt(profile, x, z),
  } as unknown as TrafficContext;
  const context: PopulationContext = {
    profile,
    seed,
    mode,
    firstMinute,
    random,
    noise,
    terrain,
    places,
    scene,
    physics,
    kit,
    recording: { recording: true, decor: [], recordFactory: (_factory, _args, result) => result },
    registry,
    contexts: { structure: () => shared, landmark: () => shared, frontier: () => shared, traffic: () => traffic },
    trees: {
      profile,
      seed,
      random,
      scene,
      physics,
      height,
      register,
      animate: nothing,
      releaseView: nothing,
      detach: shared.detach,
      effects: { spawnParticle: nothing },
      crack: nothing,
    },
  };
  return context;
}
