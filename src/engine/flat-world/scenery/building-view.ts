import type { Object3D, Vector3 } from 'three';
import type { GameEntity } from '../../contracts/game-entity';
import type { Frusta } from '../../rendering/view-frusta';
import { DestructibleStructure, type SharedView } from '../../structures/model/destructible-structure';
import { showBatches } from '../../structures/model/part-batches';
import { ForestBatcher, type ForestOwner } from './forest-batcher';
import { NatureProp } from './nature-prop';

/** A structure that stands fast and is no small prop. */
export function isBuilding(entity: GameEntity): entity is DestructibleStructure {
  return entity instanceof DestructibleStructure && !(entity instanceof NatureProp) && entity.body.mass === 0;
}

/**
 * Draws the parts of all untouched buildings together: a structure by itself costs a call for each of its shapes and
 * colours, and as many again for its shadow. Whatever breaks or moves draws itself from then on.
 */
export class BuildingView implements SharedView {
  private readonly owners = new Map<DestructibleStructure, ForestOwner>();
  private readonly batcher: ForestBatcher;

  constructor(scene: Object3D, buildings: readonly DestructibleStructure[]) {
    for (const building of buildings) this.owners.set(building, ownerOf(building));
    this.batcher = new ForestBatcher(scene, [...this.owners.values()], { ownDetails: true });
    for (const building of buildings) {
      building.sharedView = this;
      showBatches(building.g, false);
    }
  }

  release(building: DestructibleStructure): void {
    const owner = this.owners.get(building);
    if (!owner) return;
    this.owners.delete(building);
    this.batcher.release(owner);
    showBatches(building.g, true);
  }

  /** Each building is shown as long as its own group is: that depends on its kind. */
  update(centre: Vector3, frusta?: Frusta): void {
    this.batcher.update(centre, Number.POSITIVE_INFINITY, 0, frusta);
  }
}

function ownerOf({ g, partsRoot }: DestructibleStructure): ForestOwner {
  return {
    g: partsRoot,
    get alive() {
      return g.visible;
    },
    // They stay where rounds look for them, and are never drawn there.
    poolParts: () => {},
  };
}
