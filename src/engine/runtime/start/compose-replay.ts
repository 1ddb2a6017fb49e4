import type { Mesh } from 'three';
import { copyStandingHouses } from '../../rendering/replay/standing-structures';
import { FlatReplay } from '../replay/flat-replay';
import type { FlatGame } from './flat-game';

export function composeReplay(game: FlatGame): void {
  const { host, stage, tiles, microdetails } = game;
  const railway = () => stage.scene.children.filter(({ userData }) => userData.originalRole === 'rail') as Mesh[];
  game.flatReplay = new FlatReplay({
    page: host.page,
    recorder: game.replay,
    run: game.run,
    layers: game.layers,
    scene: {
      scene: stage.scene,
      sun: stage.sun,
      land: () => [...tiles.snapshot(), game.waterPlane, microdetails.mesh, game.meadow.mesh, ...railway()],
      houses: (focus) => copyStandingHouses(game.registry.entities, focus),
      forest: () => [...game.trees.snapshot(), ...game.props.snapshot()],
    },
    resetInput: () => game.resetInput(),
    lockPointer: () => game.lock.request(),
    unlockPointer: () => game.lock.release(),
  });
}
