import type { Vector3 } from 'three';
import { lcgRandom } from '../../src/math/random-streams.ts';
import { clamp, lerp, smoothRamp } from '../../src/math/scalars.ts';
import { LatticeNoise } from './lattice-noise.ts';

// Heaped clouds fill a layer between two heights. All lengths are kilometres.
const FLOOR = 1;
const CEILING = 2.1;
const FARTHEST = 30;
/** How deep the billows cut into a heap. */
const BILLOW = 0.36;

// Where clouds stand is asked for at every step of every line of sight, so it is laid out once as a map.
const MAP_REACH = 32;
const MAP_CELLS = 12;
const MAP_SIDE = MAP_REACH * 2 * MAP_CELLS + 1;
/** Side of the block of billows, which repeats, and the billows along it. */
const BLOCK = 64;
const BALLS = 6;

/** What a line of sight meets. */
export interface CloudSight {
  /** How much of the sky behind is hidden, 0 to 1. */
  cover: number;
  /** How much of the sun reaches what is seen, and how much of the open sky; 0 to 1. */
  sun: number;
  sky: number;
  distance: number;
}

/** Fair-weather heaps: flat below, and billowing above. */
export class HeapedClouds {
  private readonly heaps: Float32Array;
  private readonly billows = drawBillows();

  constructor(private readonly sun: Vector3) {
    const noise = new LatticeNoise(lcgRandom(1916));
    this.heaps = Float32Array.from({ length: MAP_SIDE ** 2 }, (_, index) => {
      const x = (index % MAP_SIDE) / MAP_CELLS - MAP_REACH;
      const z = Math.floor(index / MAP_SIDE) / MAP_CELLS - MAP_REACH;
      // None stands overhead, where only its grey floor would show.
      const overhead = 1 - smoothRamp((Math.hypot(x, z) - 2) / 2.2);
      return 1.7 * noise.octaves(x * 0.42 + 40, 0.5, z * 0.42 + 40, 3) - 0.17 - 0.8 * overhead;
    });
  }

  look(way: Vector3, out: CloudSight): CloudSight {
    const { sun } = this;
    const end = Math.min(FARTHEST, CEILING / way.y);
    let open = 1;
    out.sun = out.sky = out.distance = 0;
    for (let reach = FLOOR / way.y; reach < end && open > 0.02; ) {
      const x = way.x * reach;
      const y = way.y * reach;
      const z = way.z * reach;
      const depth = this.depthAt(x, y, z);
      const step = Math.max(0.008 + 0.0022 * reach, -0.4 * depth);
      reach += step;
      if (depth <= 0) continue;
      const stopped = open * (1 - Math.exp(-Math.min(1, depth * 14) * smoothRamp((y - FLOOR) / 0.05) * step * 26));
      const before =
        0.9 * this.thickness(x + sun.x * 0.06, y + sun.y * 0.06, z + sun.z * 0.06) +
        0.9 * this.thickness(x + sun.x * 0.18, y + sun.y * 0.18, z + sun.z * 0.18) +
        0.7 * this.thickness(x + sun.x * 0.45, y + sun.y * 0.45, z + sun.z * 0.45);
      out.sun += stopped * Math.exp(-before);
      out.sky += stopped * smoothRamp((y - FLOOR) / 0.4 + 0.6 * (1 - this.thickness(x, y + 0.16, z)));
      out.distance += stopped * reach;
      open -= stopped;
    }
    const cover = 1 - open;
    out.cover = Math.min(1, cover / 0.98);
    if (cover > 0) {
      out.sun /= cover;
      out.sky /= cover;
      out.distance /= cover;
    }
    return out;
  }

  private thickness(x: number, y: number, z: number): number {
    return clamp(this.depthAt(x, y, z) * 5, 0, 1);
  }

  /** About how deep a place lies inside a cloud; below 0 outside. */
  private depthAt(x: number, y: number, z: number): number {
    const level = (y - FLOOR) / (CEILING - FLOOR);
    const body = this.heapAt(x, z) - 0.75 * level * level - 0.5 * Math.max(0, 0.12 - level) + 0.5 * BILLOW;
    if (body < -0.05) return body - 0.1;
    const cut =
      0.62 * this.billowAt(x * 22, y * 22, z * 22) +
      0.27 * this.billowAt(z * 57, x * 57, y * 57) +
      0.11 * this.billowAt(y * 140, z * 140, x * 140);
    return body - 1.3 * BILLOW * cut;
  }

  private heapAt(x: number, z: number): number {
    const { heaps } = this;
    const column = clamp((x + MAP_REACH) * MAP_CELLS, 0, MAP_SIDE - 2);
    const row = clamp((z + MAP_REACH) * MAP_CELLS, 0, MAP_SIDE - 2);
    const at = Math.floor(row) * MAP_SIDE + Math.floor(column);
    const across = column - Math.floor(column);
    const near = lerp(heaps[at]!, heaps[at + 1]!, across);
    const far = lerp(heaps[at + MAP_SIDE]!, heaps[at + MAP_SIDE + 1]!, across);
    return lerp(near, far, row - Math.floor(row));
  }

  /** In points of the block. */
  private billowAt(x: number, y: number, z: number): number {
    const column = Math.floor(x);
    const row = Math.floor(y);
    const layer = Math.floor(z);
    const across = x - column;
    return lerp(
      lerp(this.along(column, row, layer, across), this.along(column, row + 1, layer, across), y - row),
      lerp(this.along(column, row, layer + 1, across), this.along(column, row + 1, layer + 1, across), y - row),
      z - layer,
    );
  }

  private along(column: number, row: number, layer: number, share: number): number {
    const { billows } = this;
    const last = BLOCK - 1;
    const line = ((layer & last) * BLOCK + (row & last)) * BLOCK;
    return lerp(billows[line + (column & last)]!, billows[line + ((column + 1) & last)]!, share);
  }
}

/** 0 in the middle of a billow, and about 1 in the creases between them. */
function drawBillows(): Float32Array {
  const random = lcgRandom(77);
  const billows = new Float32Array(BLOCK ** 3).fill(1);
  const size = BLOCK / BALLS;
  const last = BLOCK - 1;
  for (let ball = 0; ball < BALLS ** 3; ball++) {
    const x = ((ball % BALLS) + random()) * size;
    const y = ((Math.floor(ball / BALLS) % BALLS) + random()) * size;
    const z = (Math.floor(ball / BALLS ** 2) + random()) * size;
    for (let layer = Math.ceil(z - size); layer < z + size; layer++) {
      for (let row = Math.ceil(y - size); row < y + size; row++) {
        for (let column = Math.ceil(x - size); column < x + size; column++) {
          const at = ((layer & last) * BLOCK + (row & last)) * BLOCK + (column & last);
          const away = (1.5 * ((column - x) ** 2 + (row - y) ** 2 + (layer - z) ** 2)) / size ** 2;
          billows[at] = Math.min(billows[at]!, away);
        }
      }
    }
  }
  return billows;
}
