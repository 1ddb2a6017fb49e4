import { clamp, lerp } from '../../../../math/scalars';
import type { PointXZ } from '../../../../math/vectors';
import type {
  NearestRail,
  RailPoint,
  RailSample,
  RailRoute as SharedRailRoute,
} from '../../../contracts/structure-context';
import type { MapIdentity } from '../climates';
import { SegmentTree } from './segment-tree';

/** The ring winds through all four quarters of the wide map. */
const CONTROL_POINTS: readonly (readonly [number, number])[] = [
  [-300, -420],
  [-175, -505],
  [60, -500],
  [100, -320],
  [45, -180],
  [240, -75],
  [310, 130],
  [270, 350],
  [60, 460],
  [-210, 400],
  [-310, 240],
  [-280, 85],
  [-150, 20],
  [-145, -105],
  [-290, -190],
];
const POINT_COUNT = 760;
const STEEPEST_GRADE = 0.075;
const SPLINE_STEPS = 6000;

/** The wide map's closed railway. */
export class RailRoute implements SharedRailRoute {
  readonly closed = true;
  readonly length: number;
  private readonly tree: SegmentTree;

  constructor(readonly points: readonly RailPoint[]) {
    this.length = points.reduce((sum, point) => sum + point.length, 0);
    this.tree = new SegmentTree(points);
  }

  /** The place that lies s metres along the ring; any s will do. */
  at(s: number, out: RailSample = emptyRailSample()): RailSample {
    const along = ((s % this.length) + this.length) % this.length;
    let low = 0;
    let high = this.points.length - 1;
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if (this.point(middle).s > along) high = middle - 1;
      else low = middle;
    }
    const from = this.point(low);
    return this.sample(low, (along - from.s) / from.length, out);
  }

  /** The nearest place of the route, if one lies within the limit. */
  nearest(
    x: number,
    z: number,
    maxDistance = Number.POSITIVE_INFINITY,
    out = emptyRailSample(),
  ): NearestRail | undefined {
    if (!this.tree.search(x, z, maxDistance)) return undefined;
    const { nearestIndex, nearestFraction, nearestDistance } = this.tree;
    out.distance = nearestDistance;
    return this.sample(nearestIndex, nearestFraction, out);
  }

  /** Horizontal metres to the route; ∞ when it lies beyond the limit. */
  distance(x: number, z: number, maxDistance = Number.POSITIVE_INFINITY): number {
    return this.tree.search(x, z, maxDistance) ? this.tree.nearestDistance : Number.POSITIVE_INFINITY;
  }

  /** The deck's height at the place that the last `distance` found. */
  foundHeight(): number {
    const { nearestIndex, nearestFraction } = this.tree;
    return lerp(this.point(nearestIndex).y, this.after(nearestIndex).y, nearestFraction);
  }

  searchStats(): { calls: number; tested: number; segments: number } {
    return { calls: this.tree.calls, tested: this.tree.tested, segments: this.points.length };
  }

  private point(index: number): RailPoint {
    return this.points[index]!;
  }

  private after(index: number): RailPoint {
    return this.point((index + 1) % this.points.length);
  }

  private sample<Out extends RailSample>(index: number, fraction: number, out: Out): Out {
    const from = this.point(index);
    const to = this.after(index);
    out.x = lerp(from.x, to.x, fraction);
    out.z = lerp(from.z, to.z, fraction);
    out.y = lerp(from.y, to.y, fraction);
    out.s = from.s + fraction * from.length;
    out.tx = (to.x - from.x) / from.length;
    out.tz = (to.z - from.z) / from.length;
    out.grade = (to.y - from.y) / from.length;
    return out;
  }
}

export function emptyRailSample(): NearestRail {
  return { x: 0, z: 0, y: 0, s: 0, tx: 0, tz: 0, grade: 0, distance: 0 };
}

/** Only the wide map has a ring. `rawHeight` is the land before any rail was laid. */
export function buildRailRoute(
  profile: MapIdentity,
  rawHeight: (x: number, z: number) => number,
): RailRoute | undefined {
  if (profile.id !== 'wide') return undefined;
  const places = evenlySpaced(POINT_COUNT);
  const lengths = places.map(({ x, z }, index) => {
    const next = places[(index + 1) % places.length]!;
    return Math.hypot(next.x - x, next.z - z);
  });
  const heights = places.map(({ x, z }) => clamp(rawHeight(x, z), 6, 27));
  limitGrades(heights, lengths);
  let s = 0;
  return new RailRoute(
    places.map(({ x, z }, index) => {
      const length = lengths[index]!;
      s += length;
      return { x, z, y: heights[index]!, s: s - length, length };
    }),
  );
}

/** Cuts peaks until no stretch climbs too steeply; heights only go down. */
function limitGrades(heights: number[], lengths: readonly number[]): void {
  const count = heights.length;
  /** Lowers one end of a stretch to what the other end allows. */
  const lower = (index: number, from: number, stretch: number): void => {
    const limit = heights[from]! + STEEPEST_GRADE * lengths[stretch]!;
    heights[index] = Math.min(heights[index]!, limit);
  };
  for (let pass = 0; pass < 5; pass++) {
    for (let index = 0; index < count; index++) lower((index + 1) % count, index, index);
    for (let index = count - 1; index >= 0; index--) {
      const previous = (index + count - 1) % count;
      lower(previous, index, previous);
    }
  }
}

/** A closed cardinal spline through the control points; u runs once round it from 0 to 1. */
function splinePoint(u: number): PointXZ {
  const count = CONTROL_POINTS.length;
  const t = u * count;
  const span = Math.floor(t);
  const control = (offset: number): readonly [number, number] =>
    CONTROL_POINTS[(span + offset + count) % count] as readonly [number, number];
  const [before, from, to, behind] = [control(-1), control(0), control(1), control(2)];
  const along = (axis: 0 | 1): number =>
    hermite(from[axis], to[axis], 0.3 * (to[axis] - before[axis]), 0.3 * (behind[axis] - from[axis]), t - span);
  return { x: along(0), z: along(1) };
}

function hermite(from: number, to: number, leaving: number, arriving: number, t: number): number {
  const square = t * t;
  const cube = square * t;
  return (
    (2 * cube - 3 * square + 1) * from +
    (cube - 2 * square + t) * leaving +
    (3 * square - 2 * cube) * to +
    (cube - square) * arriving
  );
}

/** Points round the spline at equal distances along it. */
function evenlySpaced(count: number): PointXZ[] {
  const travelled = [0];
  let last = splinePoint(0);
  let total = 0;
  for (let step = 1; step <= SPLINE_STEPS; step++) {
    const next = splinePoint(step / SPLINE_STEPS);
    total += Math.hypot(next.x - last.x, next.z - last.z);
    travelled.push(total);
    last = next;
  }
  const places: PointXZ[] = [];
  let step = 0;
  for (let index = 0; index < count; index++) {
    const wanted = (total * index) / count;
    while (travelled[step + 1]! <= wanted) step++;
    const from = travelled[step]!;
    const to = travelled[step + 1]!;
    places.push(splinePoint((step + (wanted - from) / (to - from)) / SPLINE_STEPS));
  }
  return places;
}
