import { Box3, Vector3 } from 'three';
import type { OriginalWorldSnapshot } from '../../../engine/contracts/original-world';
import type { RailPoint, SpatialRailRoute, SpatialRailSample } from '../../../engine/contracts/structure-context';
import type { OriginalWorldChart } from '../../../engine/library';
import { clamp } from '../../../math/scalars';

interface RoutePoint {
  readonly position: Vector3;
  readonly up: Vector3;
  readonly source: RailPoint;
  /** Metres along the route, and to the next point. */
  readonly s: number;
  readonly length: number;
}

interface RouteFrame extends SpatialRailSample {
  s: number;
  /** Of the segment. */
  index: number;
}

/** Segments under one bounding box. */
const STRETCH = 24;

const chord = new Vector3();
const foot = new Vector3();
/** The best of a search so far: its squared distance, its segment, and the share along that. */
const closest = { squared: 0, index: 0, share: 0 };

const newFrame = (): RouteFrame => ({
  position: new Vector3(),
  tangent: new Vector3(),
  up: new Vector3(),
  right: new Vector3(),
  s: 0,
  index: 0,
});

/** The captured railway on the sphere: a closed line of chords. `at` and `nearest` each reuse their answer. */
export class RailRoute implements SpatialRailRoute {
  readonly spatial = true;
  readonly closed = true;
  readonly length: number;
  readonly points: readonly RoutePoint[];
  private readonly stretches: Box3[] = [];
  private readonly frame = newFrame();
  private readonly found = { ...newFrame(), distance: 0 };

  constructor(
    chart: OriginalWorldChart,
    sources: readonly RailPoint[],
    readonly sourceLength: number,
  ) {
    const places = sources.map(({ x, y, z }) => chart.point(x, z, y));
    let s = 0;
    this.points = places.map((position, index) => {
      const next = places[(index + 1) % places.length]!;
      if (index % STRETCH === 0) this.stretches.push(new Box3());
      this.stretches.at(-1)!.expandByPoint(position).expandByPoint(next);
      const point = {
        position,
        up: chart.upAt(position),
        source: sources[index]!,
        s,
        length: position.distanceTo(next),
      };
      s += point.length;
      return point;
    });
    this.length = s;
  }

  at(distance: number): RouteFrame {
    const { points, length } = this;
    const s = ((distance % length) + length) % length;
    let first = 0;
    for (let last = points.length - 1; first < last; ) {
      const middle = (first + last + 1) >> 1;
      if (points[middle]!.s <= s) first = middle;
      else last = middle - 1;
    }
    return this.frameOn(first, (s - points[first]!.s) / points[first]!.length, this.frame);
  }

  nearest(point: Vector3): RouteFrame & { distance: number } {
    const { stretches, found } = this;
    // Cars ask in turn, each near the last: beginning there, hardly another stretch is near enough to be searched.
    const last = Math.floor(found.index / STRETCH);
    closest.squared = Number.POSITIVE_INFINITY;
    this.search(last, point);
    for (let stretch = 0; stretch < stretches.length; stretch++) {
      const { min, max } = stretches[stretch]!;
      const x = Math.max(min.x - point.x, 0, point.x - max.x);
      const y = Math.max(min.y - point.y, 0, point.y - max.y);
      const z = Math.max(min.z - point.z, 0, point.z - max.z);
      if (stretch !== last && x * x + y * y + z * z <= closest.squared) this.search(stretch, point);
    }
    found.distance = Math.sqrt(closest.squared);
    return this.frameOn(closest.index, closest.share, found);
  }

  /** Improves on `closest`; of two segments equally near, the earlier counts. */
  private search(stretch: number, point: Vector3): void {
    const end = Math.min(this.points.length, (stretch + 1) * STRETCH);
    for (let index = stretch * STRETCH; index < end; index++) {
      const { position } = this.points[index]!;
      chord.subVectors(this.after(index).position, position);
      const share = clamp(chord.dot(foot.subVectors(point, position)) / chord.dot(chord), 0, 1);
      const squared = chord.multiplyScalar(share).add(position).distanceToSquared(point);
      if (!(squared < closest.squared || (squared === closest.squared && index < closest.index))) continue;
      closest.squared = squared;
      closest.index = index;
      closest.share = share;
    }
  }

  private after(index: number): RoutePoint {
    return this.points[(index + 1) % this.points.length]!;
  }

  private frameOn<Frame extends RouteFrame>(index: number, share: number, frame: Frame): Frame {
    const from = this.points[index]!;
    const to = this.after(index);
    const { position, tangent, up, right } = frame;
    position.lerpVectors(from.position, to.position, share);
    tangent.subVectors(to.position, from.position).normalize();
    right.crossVectors(up.lerpVectors(from.up, to.up, share), tangent).normalize();
    up.crossVectors(tangent, right);
    frame.s = from.s + share * from.length;
    frame.index = index;
    return frame;
  }
}

export function buildSourceRailRoute(chart: OriginalWorldChart, rail: OriginalWorldSnapshot['rail']): RailRoute {
  if (!rail?.closed || rail.points.length < 4) throw new Error('The original closed railway is missing');
  return new RailRoute(chart, rail.points, rail.length);
}
