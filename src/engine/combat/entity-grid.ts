import { emptyList } from '../../math/lists';
import { clamp } from '../../math/scalars';
import type { Point3 } from '../../math/vectors';
import type { GameEntity } from '../contracts/game-entity';

const CELL = 32; // m
/** What reaches farther is looked at in every question. */
const WIDE_REACH = 30; // m
/** Steps that one sorting serves. */
const LIFETIME = 6;
/** How far anything gets in that time, m. */
const MARGIN = 8;
/** Rounds burst in the air beside a flying target. */
const AIR_BURST = 7; // m

const asked = { x: 0, z: 0, radius: 0 };

function reachOf(entity: GameEntity): number {
  const reach = Math.max(entity.radius, entity.contactRadius ?? 0);
  return entity.air ? Math.max(reach, entity.hitR + AIR_BURST) : reach;
}

/**
 * Finds the few entities near a place among thousands. The list is sorted into cells now and then, not kept up with
 * every move, because almost everything on the map stands still.
 */
export class EntityGrid {
  private readonly columns: number;
  private readonly rows: number;
  /** Where each cell's entities begin in `sorted`; the last one marks the end. */
  private readonly starts: Int32Array;
  private sorted = new Int32Array(1024);
  private cells = new Int32Array(1024);
  private readonly wide: number[] = [];
  private readonly found: number[] = [];
  /** Entities of the list that are sorted; later ones are looked at one by one. */
  private count = 0;
  private stepsLeft = 0;

  constructor(
    private readonly half: number,
    private readonly halfZ: number,
  ) {
    this.columns = Math.ceil((2 * half) / CELL);
    this.rows = Math.ceil((2 * halfZ) / CELL);
    this.starts = new Int32Array(this.columns * this.rows + 1);
  }

  age(): void {
    this.stepsLeft--;
  }

  /** The list lost somebody: places in it mean nothing any more. */
  forget(): void {
    this.stepsLeft = 0;
  }

  near(entities: readonly GameEntity[], point: Point3, radius: number, out: GameEntity[]): GameEntity[] {
    if (this.stepsLeft <= 0 || entities.length < this.count) this.sort(entities);
    const { found, sorted, starts, wide } = this;
    emptyList(found);
    const reach = radius + WIDE_REACH + MARGIN;
    const left = this.column(point.x - reach);
    const right = this.column(point.x + reach);
    const bottom = this.row(point.z + reach);
    asked.x = point.x;
    asked.z = point.z;
    asked.radius = radius;
    for (let row = this.row(point.z - reach); row <= bottom; row++) {
      const first = starts[row * this.columns + left]!;
      const end = starts[row * this.columns + right + 1]!;
      for (let place = first; place < end; place++) this.consider(entities, sorted[place]!);
    }
    for (let place = 0; place < wide.length; place++) this.consider(entities, wide[place]!);
    for (let index = this.count; index < entities.length; index++) this.consider(entities, index);

    emptyList(out);
    for (let place = 0; place < found.length; place++) out.push(entities[found[place]!]!);
    return out;
  }

  /** What touches the asked circle is found, in the order of the list. */
  private consider(entities: readonly GameEntity[], index: number): void {
    const entity = entities[index]!;
    const reach = asked.radius + reachOf(entity);
    const dx = entity.pos.x - asked.x;
    const dz = entity.pos.z - asked.z;
    if (!(dx * dx + dz * dz <= reach * reach)) return;
    const { found } = this;
    let place = found.push(index) - 1;
    for (; place > 0 && found[place - 1]! > index; place--) found[place] = found[place - 1]!;
    found[place] = index;
  }

  private column(x: number): number {
    return clamp(Math.floor((x + this.half) / CELL), 0, this.columns - 1);
  }

  private row(z: number): number {
    return clamp(Math.floor((z + this.halfZ) / CELL), 0, this.rows - 1);
  }

  private sort(entities: readonly GameEntity[]): void {
    const { starts, wide } = this;
    this.count = entities.length;
    this.stepsLeft = LIFETIME;
    if (this.sorted.length < this.count) {
      this.sorted = new Int32Array(2 * this.count);
      this.cells = new Int32Array(2 * this.count);
    }
    starts.fill(0);
    emptyList(wide);
    for (let index = 0; index < this.count; index++) {
      const entity = entities[index]!;
      if (reachOf(entity) > WIDE_REACH) {
        wide.push(index);
        this.cells[index] = -1;
        continue;
      }
      const cell = this.row(entity.pos.z) * this.columns + this.column(entity.pos.x);
      this.cells[index] = cell;
      starts[cell] = starts[cell]! + 1;
    }
    let end = 0;
    for (let cell = 0; cell < starts.length; cell++) {
      end += starts[cell]!;
      starts[cell] = end;
    }
    // From the back, so that a cell keeps the list's order and its start ends up in place.
    for (let index = this.count - 1; index >= 0; index--) {
      const cell = this.cells[index]!;
      if (cell < 0) continue;
      const place = starts[cell]! - 1;
      starts[cell] = place;
      this.sorted[place] = index;
    }
  }
}
