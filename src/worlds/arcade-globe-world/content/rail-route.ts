import { Box3, Line3, Vector3 } from 'three';
import type { OriginalWorldSnapshot } from '../../../engine/contracts/original-world';
import type { RailPoint, SpatialRailRoute, SpatialRailSample } from '../../../engine/contracts/structure-context';
import type { OriginalWorldChart } from '../../../engine/library';

interface RoutePoint {
  readonly position: Vector3;
  readonly up: Vector3;
  readonly source: RailPoint;
  /** Metres along the route, and to the next point. */
  readonly s: number;
  readonly length: number;
}

export interface RouteFrame extends SpatialRailSample {
  s: number;
  /** Of the segment. */
  index: number;
}

/** Segments under one bounding box. */
const STRETCH = 24;

const segment = new Line3();
const foot = new Vector3();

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
    const { points, stretches, found } = this;
    // No stretch whose box lies beyond some point of the route can hold the nearest one.
    let bound = Number.POSITIVE_INFINITY;
    for (let index = 0; index < points.length; index += STRETCH) {
      bound = Math.min(bound, points[index]!.position.distanceTo(point));
    }
    let best = Number.POSITIVE_INFINITY;
    let bestIndex = 0;
    let bestShare = 0;
    for (let stretch = 0; stretch < stretches.length; stretch++) {
      if (stretches[stretch]!.distanceToPoint(point) > Math.min(bound, best)) continue;
      for (let index = stretch * STRETCH; index < Math.min(points.length, (stretch + 1) * STRETCH); index++) {
        const share = segment
          .set(points[index]!.position, this.after(index).position)
          .closestPointToPointParameter(point, true);
        const distance = segment.at(share, foot).distanceTo(point);
        if (distance >= best) continue;
        best = distance;
        bestIndex = index;
        bestShare = share;
      }
    }
    found.distance = best;
    return this.frameOn(bestIndex, bestShare, found);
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
