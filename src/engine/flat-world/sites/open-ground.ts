import { flatLength } from '../../../math/scalars';
import type { GameEntity } from '../../contracts/game-entity';
import { YARD_RADIUS } from '../../structures/set-pieces/yard/yard-site';
import type { FlatLand } from '../ground/flat-land';
import { isBuilding } from '../scenery/building-view';
import { BuiltGround } from '../scenery/built-ground';
import { findClearings } from './clearings';
import type { ReservedGround } from './reserved-ground';
import type { WorldPlaces } from './world-places';

/** Of the rails' gravel, from their middle, m. */
const RAIL_BED = 3.4;

/** Where grass, crops and bushes may grow. What stands there is looked up at the first question. */
export class OpenGround {
  private built?: BuiltGround;
  private clearings?: ReservedGround;

  constructor(
    private readonly terrain: Pick<FlatLand, 'half' | 'halfZ' | 'terrainHeight' | 'railDistance'>,
    private readonly places: WorldPlaces,
    private readonly entities: readonly GameEntity[],
  ) {}

  /** Something stands or lies there. */
  isCovered(x: number, z: number): boolean {
    this.built ??= this.survey();
    return this.built.isBuilt(x, z) || this.terrain.railDistance(x, z) < RAIL_BED || this.isInMud(x, z);
  }

  isInYard(x: number, z: number): boolean {
    const { yard } = this.places;
    return yard !== undefined && flatLength(x - yard.x, z - yard.z) < YARD_RADIUS;
  }

  /** The player has something to do there, and must see it. */
  isClearing(x: number, z: number): boolean {
    this.clearings ??= findClearings(this.places, this.entities);
    return !this.clearings.isFree(x, z, 0);
  }

  private isInMud(x: number, z: number): boolean {
    return this.places.puddles.some((pool) => Math.hypot((x - pool.x) / pool.rx, (z - pool.z) / pool.rz) < 1.05);
  }

  private survey(): BuiltGround {
    const { half, halfZ } = this.terrain;
    const built = new BuiltGround(half, halfZ, (x, z) => this.terrain.terrainHeight(x, z));
    for (const building of this.entities.filter(isBuilding)) built.add(building);
    return built;
  }
}
