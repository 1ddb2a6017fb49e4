import { smoothRamp } from '../../../math/scalars';
import { forEachNode, type NodeRange, nodesWithin } from '../floor/cave-floor';
import type { UnderworldLayout } from '../layout/underworld-layout';

/** Of what counts as fresh basalt, m. */
export const CAUSEWAY_HALF_WIDTH = 15;

const DURATION = 7; // s
/** The causeway rises fully up to the first |x|, and not at all from the second on, m. */
const CORE = 12;
const EDGE = 20;
/** The ground rises over this length behind the front, m. */
const RISE_LENGTH = 6;
/** The front runs so far past the far end, so that the last rows finish too, m. */
const OVERRUN = 8;

/** Water runs over the lava channel, and a causeway rises behind its front. It writes into the floor's own heights. */
export class LavaCooling {
  active = false;
  /** Seconds of cooling applied. */
  time = 0;
  /** Seconds since the sluice opened; it goes on while the rock loses its glow. */
  age = 0;
  progress = 0;
  /** z of the water's front. */
  front?: number;
  changed = false;
  readonly z0: number;
  readonly z1: number;
  /** m/s */
  readonly frontSpeed: number;
  /** All nodes that it may move. */
  readonly range: NodeRange;
  private original = new Float32Array();

  constructor(
    private readonly layout: Pick<UnderworldLayout, 'grid' | 'channel' | 'channelWidth'>,
    private readonly heights: Float32Array,
  ) {
    this.z0 = layout.channel - 8;
    this.z1 = layout.channel + layout.channelWidth + 10;
    this.frontSpeed = (this.z1 - this.z0 + OVERRUN) / DURATION;
    this.range = nodesWithin(layout.grid, -EDGE - 4, EDGE + 4, this.z0, this.z1);
  }

  get ready(): boolean {
    return this.progress === 1;
  }

  /** False when it runs already. */
  start(): boolean {
    if (this.active) return false;
    this.active = true;
    this.original = this.heights.slice();
    return true;
  }

  /** True when it changed heights. No node is ever lowered, so a crater made meanwhile is filled. */
  update(dt: number): boolean {
    const { heights, original, z0, z1 } = this;
    this.changed = this.active && !this.ready;
    if (!this.changed) return false;
    this.time += dt;
    this.progress = Math.min(1, this.time / DURATION);
    const front = z0 + this.frontSpeed * DURATION * this.progress;
    this.front = front;
    forEachNode(this.layout.grid, this.range, (node, x, z) => {
      if (Math.abs(x) > EDGE || z < z0 || z > z1) return;
      const share = smoothRamp((front - z) / RISE_LENGTH) * smoothRamp((EDGE - Math.abs(x)) / (EDGE - CORE));
      heights[node] = Math.max(heights[node]!, original[node]! * (1 - share));
    });
    return true;
  }

  state() {
    const { active, progress, time, ready, z0, z1, front = z0 } = this;
    return { active, progress, time, ready, front, z0, z1 };
  }
}
