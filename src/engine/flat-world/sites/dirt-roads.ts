import { clamp } from '../../../math/scalars';
import type { Point3, PointXZ } from '../../../math/vectors';
import type { Placement, WorldRoad } from '../../contracts/flat-terrain';
import { findRoadPath } from '../../structures/sites/road-path';
import type { FlatLand } from '../ground/flat-land';

/** Half the width of the painted road, m. */
const HALF_WIDTH = 4.6;
const LOWEST = 2;
const LOWEST_TARGET = 3.2;
/** Reserved ground does not block a road this near to either of its ends, m. */
const OPEN_ENDS = 50;
/** Other ends that are tried beside a target that can't be reached, m. */
const DETOUR = 22;

/** Finds dirt roads, keeps the ground along them free and paints them. */
export class DirtRoads {
  constructor(
    private readonly ground: FlatLand,
    private readonly placement: Placement,
    /** Filled in the order of building; later roads may end on earlier ones. */
    readonly roads: WorldRoad[],
  ) {}

  /** A given path is painted as it is. */
  buildRoad(from: PointXZ, to: PointXZ, path?: readonly (PointXZ | Point3)[]): void {
    const points = (path ?? this.findPath(from, to))?.map((point) => this.onGround(point));
    const start = { x: from.x, z: from.z };
    const end = points?.at(-1);
    if (!points || !end) {
      this.roads.push({ from: start, to: { x: to.x, z: to.z }, points: [], length: 0, unavailable: true });
      return;
    }
    let length = 0;
    for (let index = 1; index < points.length; index++) {
      length += this.layStretch(points[index - 1]!, points[index]!);
    }
    this.roads.push({ from: start, to: { x: end.x, z: end.z }, points, length });
  }

  private findPath(from: PointXZ, to: PointXZ): (PointXZ | Point3)[] | undefined {
    for (const target of this.targetsFor(from, to)) {
      const path = findRoadPath(from, target, {
        height: (x, z) => this.ground.terrainHeight(x, z),
        half: this.ground.half,
        halfZ: this.ground.halfZ,
        blocked: (x, z) =>
          !this.placement.isFreeSpot(x, z, 10) &&
          Math.hypot(x - from.x, z - from.z) > OPEN_ENDS &&
          Math.hypot(x - target.x, z - target.z) > OPEN_ENDS,
        // Roads may cross the wide map's ring: crossings are levelled for them later.
        railBlocked: this.ground.railRoute && (() => false),
      });
      if (path) return path;
    }
    return undefined;
  }

  /** The target itself, places beside it, then the nearest points of the roads that there are. */
  private *targetsFor(from: PointXZ, to: PointXZ): Generator<PointXZ> {
    const { half, halfZ } = this.ground;
    yield to;
    for (const [dx, dz] of [
      [DETOUR, 0],
      [-DETOUR, 0],
      [0, DETOUR],
      [0, -DETOUR],
    ] as const) {
      const [x, z] = [to.x + dx, to.z + dz];
      const isInside = Math.abs(x) <= half - 20 && Math.abs(z) <= halfZ - 20;
      if (isInside && this.ground.terrainHeight(x, z) >= LOWEST_TARGET) yield { x, z };
    }
    const away = (point: PointXZ, place: PointXZ): number => Math.hypot(point.x - place.x, point.z - place.z);
    yield* this.roads
      .flatMap((road) => road.points.filter((_, index) => index % 8 === 0))
      .filter((point) => away(point, from) > 35 && away(point, from) < 350)
      .sort((a, b) => away(a, to) - away(b, to))
      .slice(0, 12);
  }

  private onGround(point: PointXZ | Point3): Point3 {
    return { x: point.x, y: 'y' in point ? point.y : this.ground.terrainHeight(point.x, point.z), z: point.z };
  }

  /** Reserves and paints the road between two points; answers its length. */
  private layStretch(from: Point3, to: Point3): number {
    const [dx, dz] = [to.x - from.x, to.z - from.z];
    const length = Math.hypot(dx, dz);
    if (length < 0.1) return 0;
    for (let along = 0; along <= length; along += 4) {
      this.placement.reserve({ x: from.x + (dx * along) / length, z: from.z + (dz * along) / length, r: 8 });
    }
    const { half, halfZ, cell, segments, depthSegments } = this.ground;
    const column = (x: number): number => clamp(Math.floor((x + half) / cell), 0, segments - 1);
    const row = (z: number): number => clamp(Math.floor((z + halfZ) / cell), 0, depthSegments - 1);
    const reach = 7;
    for (let j = row(Math.min(from.z, to.z) - reach); j <= row(Math.max(from.z, to.z) + reach); j++) {
      for (let i = column(Math.min(from.x, to.x) - reach); i <= column(Math.max(from.x, to.x) + reach); i++) {
        for (const triangle of [0, 1] as const) {
          // The middles of a cell's two triangles.
          const x = (i + (1 + triangle) / 3) * cell - half;
          const z = (j + (2 - triangle) / 3) * cell - halfZ;
          const along = clamp(((x - from.x) * dx + (z - from.z) * dz) / (length * length), 0, 1);
          const aside = Math.hypot(x - from.x - dx * along, z - from.z - dz * along);
          if (aside > HALF_WIDTH || this.ground.terrainHeight(x, z) < LOWEST) continue;
          this.ground.faces.pave(2 * (j * segments + i) + triangle);
        }
      }
    }
    return length;
  }
}
