import { Vector3 } from 'three';
import { playableGame } from '../../../bench/playable-game';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { ArcadeGlobeWorld } from '../../../src/worlds/arcade-globe-world';
import { SurfaceApocalypse } from '../../../src/worlds/surface-apocalypse';
import { summitFrameOf } from '../../../src/worlds/surface-apocalypse/summit-frame';
import { inPeace } from '../arcade-globe-world/content/peaceful-globe';
import { globeGame } from '../arcade-globe-world/globe-game';
import { pass } from '../cell-world/cell-game';

export type MapName = 'classic' | 'wide' | 'globe';

export function apocalypseOf(game: FlatGame): SurfaceApocalypse {
  const { globe } = game.layers;
  const apocalypse = globe instanceof ArcadeGlobeWorld ? globe.content.apocalypse : game.apocalypse.current;
  if (!(apocalypse instanceof SurfaceApocalypse)) throw new Error('The apocalypse has not begun');
  return apocalypse;
}

async function backOnFlatMap(map: MapName, seed: number) {
  const { game, host } = await playableGame(`mode=sandbox&world=${map}&seed=${seed}`);
  game.helicopter.deliver(game.places.site('bigdish')!, 0);
  await game.apocalypse.load();
  return { game, host };
}

async function backOnGlobe(seed: number) {
  const { game, host, world, content } = inPeace(await globeGame(seed));
  world.combatRuntime.returnFromLower();
  await content.startApocalypse();
  return { game, host };
}

/** The whole game in the moment in which the tank has come up from below. He is spared until a test says otherwise. */
export async function apocalypseGame(map: MapName, seed = 7) {
  const { game, host } = await (map === 'globe' ? backOnGlobe(seed) : backOnFlatMap(map, seed));
  const apocalypse = apocalypseOf(game);
  const frame = summitFrameOf(apocalypse.ctx);
  return {
    game,
    host,
    apocalypse,
    frame,
    /** Steps until the apocalypse's clock shows that time. */
    until: (time: number, beforeStep?: () => unknown) => pass(game, time - apocalypse.time, beforeStep),
    /** In the world: so many metres from the summit, and over the ground. */
    around(azimuth: number, away: number, lift = 0): Vector3 {
      const x = apocalypse.summit.x + away * Math.sin(azimuth);
      const z = apocalypse.summit.z + away * Math.cos(azimuth);
      return frame.frameToWorld(frame.chartToFrame(x, frame.height(x, z) + lift, z, new Vector3()));
    },
  };
}
