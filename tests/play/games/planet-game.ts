import { type Object3D, PerspectiveCamera, Vector3 } from 'three';
import { vi } from 'vitest';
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
  const draw = () => world.render(host.createRenderer({ antialias: false, pixelRatio: 1 }), camera);
  return {
    game,
    host,
    world,
    planet: world.planet,
    camera,
    /** Fixed steps, until the time is up, the run has ended or `beforeStep` answers true. */
    pass: (seconds: number, beforeStep?: () => unknown) => pass(game, seconds, beforeStep),
    /** One picture: it places the camera and writes the panel. */
    draw,
    /** The same with the camera at a place, until the next one. */
    look(position: Vector3, target: Vector3): void {
      world.inspection = { position, target };
      draw();
      world.inspection = null;
    },
  };
}

/** A world that draws itself between two steps. */
interface DrawnWorld extends Pick<PlanetGame, 'host' | 'camera'> {
  readonly world: Pick<CellPlanetWorld, 'render'>;
  readonly planet: Pick<PlanetGame['planet'], 'drawer'>;
  pass(seconds: number): void;
}

/** Which share of its way each has gone in a frame that falls half-way between two steps. */
export function sharesDrawn({ host, world, planet, camera, pass }: DrawnWorld, movers: readonly Object3D[]): number[] {
  const before = movers.map(({ position }) => position.clone());
  pass(1 / 60);
  const after = movers.map(({ position }) => position.clone());
  let drawn: Vector3[] = [];
  const render = vi.spyOn(planet.drawer, 'render').mockImplementation(() => {
    drawn = movers.map((mover) => mover.getWorldPosition(new Vector3()));
  });
  world.render(host.createRenderer({ antialias: false, pixelRatio: 1 }), camera, 1 / 120);
  render.mockRestore();
  return drawn.map((place, mover) => place.distanceTo(before[mover]!) / after[mover]!.distanceTo(before[mover]!));
}
