import type { Object3D } from 'three';
import { keepIf } from '../../../math/lists';
import type { Point3 } from '../../../math/vectors';
import { EntityGrid } from '../../combat/entity-grid';
import type { BattleRegistry, EnemyTankEntity, Hazard } from '../../contracts/battle-context';
import type { GameEntity, Updatable } from '../../contracts/game-entity';

/** Everything on the flat map that can be hit or is stepped. */
export class SurfaceRegistry implements BattleRegistry {
  readonly entities: GameEntity[] = [];
  readonly updatables: Updatable[] = [];
  readonly enemyTanks: EnemyTankEntity[] = [];
  readonly hazards: Hazard[] = [];
  readonly wrecks: Object3D[] = [];
  private readonly grid: EntityGrid;

  /** Half the width (x) and half the depth (z) of the map, m. */
  constructor(half: number, halfZ: number) {
    this.grid = new EntityGrid(half, halfZ);
  }

  near(point: Point3, radius: number, out: GameEntity[]): GameEntity[] {
    return this.grid.near(this.entities, point, radius, out);
  }

  /** Steps everything that lives by itself and lets go of what is done. */
  updateAll(dt: number): void {
    const { updatables } = this;
    for (let index = updatables.length - 1; index >= 0; index--) {
      const item = updatables[index]!;
      const goesOn = item.update(dt);
      // What has no life of its own, like a flock, stays until it says otherwise.
      if (goesOn === false || (item.alive === false && !item.burnTime)) updatables.splice(index, 1);
    }
  }

  /** Once a step: the dead leave, the others keep their order. */
  prune(): void {
    if (dropDead(this.entities)) this.grid.forget();
    else this.grid.age();
    dropDead(this.enemyTanks);
  }
}

/** True when somebody left. */
function dropDead(list: { alive: boolean }[]): boolean {
  const before = list.length;
  keepIf(list, isAlive);
  return list.length < before;
}

const isAlive = ({ alive }: { alive: boolean }): boolean => alive;
