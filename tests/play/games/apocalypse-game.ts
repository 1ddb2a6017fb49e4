import { Vector3 } from 'three';
import type { HelicopterCarrier } from '../../../src/engine/contracts/sub-world';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { ArcadeGlobeWorld } from '../../../src/worlds/arcade-globe-world';
import { SurfaceApocalypse } from '../../../src/worlds/surface-apocalypse';
import { summitFrameOf } from '../../../src/worlds/surface-apocalypse/summit-frame';
import { plainHelicopter } from '../../engine/runtime/layers/stand-in-worlds';
import { inPeace } from '../../worlds/arcade-globe-world/content/peaceful-globe';
import { globeGame } from './globe-game';
import { pass, playableGame } from './playable-game';

export type MapName = 'classic' | 'wide' | 'globe';

export function apocalypseOf(game: FlatGame): SurfaceApocalypse {
  const { globe } = game.layers;
  const apocalypse = globe instanceof ArcadeGlobeWorld ? globe.content.apocalypse : game.apocalypse.current;
  if (!(apocalypse instanceof SurfaceApocalypse)) throw new Error('The apocalypse has not begun');
  return apocalypse;
}

async function backOnFlatMap(query: string, carrier?: HelicopterCarrier) {
  const { game, host } = await playableGame(query);
  const summit = game.places.site('bigdish')!;
  if (carrier) game.helicopter.carry(carrier, game.gate!.site, summit, 0);
  else game.helicopter.deliver(summit, 0);
  await game.apocalypse.load();
  return { game, host };
}

async function backOnGlobe(seed: number, carrier?: HelicopterCarrier) {
  const { game, host, world, content } = inPeace(await globeGame(seed));
  world.combatRuntime.returnFromLower(carrier);
  await content.startApocalypse();
  return { game, host };
}

/**
 * The whole game in the moment in which the tank has come up from below. He is spared until a test says otherwise.
 * `garage` is the part of the address that chooses his tank, on a flat map.
 */
export async function apocalypseGame(map: MapName, { seed = 7, isFlown = false, garage = '' } = {}) {
  const carrier = isFlown ? plainHelicopter() : undefined;
  const query = `mode=sandbox&world=${map}&seed=${seed}&${garage}`;
  const { game, host } = await (map === 'globe' ? backOnGlobe(seed, carrier) : backOnFlatMap(query, carrier));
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
