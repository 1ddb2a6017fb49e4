import { FlatReplay } from '../replay/flat-replay';
import type { FlatGame } from './flat-game';

export function composeReplay(game: FlatGame): void {
  const { host, stage, tiles, microdetails } = game;
  game.flatReplay = new FlatReplay({
    page: host.page,
    recorder: game.replay,
    run: game.run,
    layers: game.layers,
    scene: {
      scene: stage.scene,
      sun: stage.sun,
      land: () => [...tiles.tiles.map((tile) => tile.mesh), game.waterPlane, microdetails.mesh, game.meadow.mesh],
      forest: () => [...game.trees.snapshot(), ...game.props.snapshot()],
    },
    resetInput: () => game.resetInput(),
    lockPointer: () => game.lock.request(),
    unlockPointer: () => game.lock.release(),
  });
}
