import type { Vector3 } from 'three';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { GlobePopulation } from '../world/collaborators';

/** What the combat runtime asks of the content. `entities` must only grow: a grid keeps places in that list. */
export interface BattleContent
  extends Pick<
    GlobePopulation,
    'entities' | 'targets' | 'arcade' | 'apocalypse' | 'spawnSubmarine' | 'startApocalypse'
  > {
  readonly systems: {
    readonly gate?: GameEntity & { readonly center: Vector3; snapshot(): unknown };
    readonly rockslide?: { readonly support: GameEntity };
  };
  spawnBomber(): GameEntity;
}
