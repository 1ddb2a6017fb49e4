import { PerspectiveCamera } from 'three';
import { CellPlanetWorld } from '../../../src/worlds/cell-planet-world';
import { pass, playableGame } from './playable-game';

export const OPERATION = 'world=wide&mode=operations&operation=cell-orbit&seed=7';
/** Its flat map is quicker to build. */
const FREE_RANGE = 'mode=sandbox&world=classic&seed=7';

export type PlanetGame = Awaited<ReturnType<typeof planetGame>>;

/** The whole game with the player on the planet and nobody spared: from the flat map, or by its operation. */
export async function planetGame(query = FREE_RANGE) {
  const { game, host } = await playableGame(query);
  game.godMode.set(false);
  if (game.layers.active === 'surface') await game.travel.enterCellPlanet();
  const world = game.layers.planet;
  if (!(world instanceof CellPlanetWorld)) throw new Error(`The planet did not load: ${game.layers.state().error}`);
  const camera = new PerspectiveCamera(62, 16 / 9);
  return {
    game,
    host,
    world,
    planet: world.planet,
    camera,
    /** Fixed steps, until the time is up, the run has ended or `beforeStep` answers true. */
    pass: (seconds: number, beforeStep?: () => unknown) => pass(game, seconds, beforeStep),
    /** One picture: it places the camera and writes the panel. */
    draw: () => world.render(host.createRenderer({ antialias: false, pixelRatio: 1 }), camera),
  };
}
