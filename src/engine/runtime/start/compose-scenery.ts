import { BuildingView } from '../../flat-world/scenery/building-view';
import { shadeCrowns } from '../../flat-world/scenery/crown-shade';
import { ForestBatcher } from '../../flat-world/scenery/forest-batcher';
import { NatureProp } from '../../flat-world/scenery/nature-prop';
import { Tree } from '../../flat-world/scenery/tree';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import type { FlatGame } from './flat-game';

/** From now on trees and small props are drawn together. */
export function composeScenery(game: FlatGame): void {
  const { stage, registry } = game;
  const trees = registry.entities.filter((entity) => entity instanceof Tree);
  const props = registry.entities.filter((entity) => entity instanceof NatureProp);
  game.trees = new ForestBatcher(stage.scene, trees, { finish: shadeCrowns });
  game.props = new ForestBatcher(stage.scene, props);
  for (const prop of props) prop.sharedView = game.props;
  const buildings = registry.entities.filter(
    (entity): entity is DestructibleStructure =>
      entity instanceof DestructibleStructure && !(entity instanceof NatureProp) && entity.body.mass === 0,
  );
  game.buildings = new BuildingView(
    stage.scene,
    buildings.filter(({ kind }) => kind !== 'house'),
  );
}
