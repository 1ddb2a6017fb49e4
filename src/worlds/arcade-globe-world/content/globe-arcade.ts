import { ArcadeWorld, type ChartFrame, Submarine, siteContext } from '../../../engine/library';
import type { ContentContext } from './content-context';

/** The stretch of the river that is searched, in the flat map's x; m. */
const REACH = 180;
const STRIDE = 6;
/** Least depths under the middle of the hull and at its edges, m. */
const KEEL_DEPTH = 2.2;
const EDGE_DEPTH = 1.2;
const HULL_EDGES = [-5.6, 0, 5.6].flatMap((dx) => [-1.8, 1.8].map((dz) => [dx, dz] as const));
/** The nearest berth is best, but no nearer than this, m. */
const GOOD_DISTANCE = 30;

/** The director of the globe's set pieces: its submarines come up in the captured river. */
export class GlobeArcade extends ArcadeWorld {
  constructor(private readonly globe: ContentContext) {
    super(globe);
  }

  /** `seconds`: until it launches its torpedo. */
  override spawnSubmarine({ seconds = 18 } = {}): boolean {
    const isBusy = this.pending || (this.sub !== null && !this.sub.disposed);
    const berth = isBusy ? undefined : findBerth(this.globe);
    if (!berth) return false;
    this.sub = new Submarine(this, { x: 0, z: 0 }, siteContext(this.globe, berth));
    this.sub.timer.remaining = Math.max(1, seconds);
    this.focus = 'submarine';
    return true;
  }
}

/** A boat lies along its frame's x, so that is turned downstream. */
function findBerth({ surface, player }: ContentContext): ChartFrame | undefined {
  const { chart, sourceShoreline: river } = surface;
  const isDeep = (x: number, z: number, least: number): boolean => {
    const { liquid, depth } = surface.waterAt(chart.point(x, z, surface.heightAt(x, z)));
    return liquid && depth >= least;
  };
  let best: { x: number; z: number; score: number } | undefined;
  for (let x = -REACH; x <= REACH; x += STRIDE) {
    const z = river.riverZ(x);
    if (!isDeep(x, z, KEEL_DEPTH) || !HULL_EDGES.every(([dx, dz]) => isDeep(x + dx, z + dz, EDGE_DEPTH))) continue;
    const distance = chart.point(x, z).distanceTo(player());
    const score = distance + 3 * Math.max(0, GOOD_DISTANCE - distance);
    if (!best || score < best.score) best = { x, z, score };
  }
  if (!best) return undefined;
  const slope = (river.riverZ(best.x + 0.1) - river.riverZ(best.x - 0.1)) / 0.2;
  return chart.frame(best.x, best.z, 0, -Math.atan(slope));
}
