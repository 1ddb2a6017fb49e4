import type { Mesh } from 'three';
import type { Point3 } from '../../../math/vectors';
import { copyStandingHouses } from '../../rendering/replay/standing-structures';
import { Replays } from '../replay/replays';
import type { FlatGame } from './flat-game';

export function composeReplay(game: FlatGame): void {
  const { host, stage, tiles, microdetails } = game;
  const railway = () => stage.scene.children.filter(({ userData }) => userData.originalRole === 'rail') as Mesh[];
  const flat = {
    page: host.page,
    recorder: game.replay,
    run: game.run,
    scene: {
      scene: stage.scene,
      sun: stage.sun,
      land: () => [...tiles.snapshot(), game.waterPlane, microdetails.mesh, game.meadow.mesh, ...railway()],
      houses: (focus: Point3) => copyStandingHouses(game.registry.entities, focus),
      forest: () => [...game.trees.snapshot(), ...game.props.snapshot()],
    },
    isOnSurface: () => game.layers.isAt('surface'),
    resetInput: () => game.resetInput(),
    lockPointer: () => game.lock.request(),
    unlockPointer: () => game.lock.release(),
  };
  game.replays = new Replays(flat, game.slots);
  game.layers.isReplaying = () => game.replays.active;
}
