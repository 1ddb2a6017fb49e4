import { BuildingView, isBuilding } from '../../flat-world/scenery/building-view';
import { Foliage } from '../../flat-world/scenery/foliage';
import { ForestBatcher } from '../../flat-world/scenery/forest-batcher';
import { NatureProp } from '../../flat-world/scenery/nature-prop';
import { SightGap } from '../../flat-world/scenery/sight-gap';
import { Tree } from '../../flat-world/scenery/tree';
import type { FlatGame } from './flat-game';

/** From now on trees and small props are drawn together. */
export function composeScenery(game: FlatGame): void {
  const { stage, registry } = game;
  const trees = registry.entities.filter((entity) => entity instanceof Tree);
  const props = registry.entities.filter((entity) => entity instanceof NatureProp);
  game.foliage = new Foliage(stage.scene, trees, game.combat.debrisPool, game.quality, game.groundLook.land);
  game.trees = new ForestBatcher(stage.scene, trees, { lookOf: (form) => game.foliage.lookOf(form) });
  game.sightGap = new SightGap(trees, game.trees);
  game.props = new ForestBatcher(stage.scene, props);
  for (const prop of props) prop.sharedView = game.props;
  const buildings = registry.entities.filter(isBuilding);
  game.foliage.coverChainTrees(buildings);
  game.buildings = new BuildingView(
    stage.scene,
    buildings.filter(({ kind }) => kind !== 'house'),
  );
}
