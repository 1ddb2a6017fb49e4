import sharp from 'sharp';
import { Color, Vector3 } from 'three';
import { lcgRandom } from '../../src/math/random-streams.ts';
import { clamp, lerp, smoothstep } from '../../src/math/scalars.ts';
import { LatticeNoise } from './lattice-noise.ts';

const WIDTH = 3072;
const HEIGHT = WIDTH / 2;

/** Where the game's sun stands, whatever the tank's place. */
const sun = new Vector3(640, 420, 364).normalize();

const zenith = new Color('#4f8fc6');
const middle = new Color('#8ebbdc');
/** The game's fog: land and sky must meet without a line. */
const horizon = new Color('#c3d5e2');
const glow = new Color('#ffe3ba');
const lit = new Color('#fff6e6');
const shadow = new Color('#93abc2');

const noise = new LatticeNoise(lcgRandom(1916));

const ramp = (from: number, to: number, value: number): number => smoothstep(clamp((value - from) / (to - from), 0, 1));

/** The whole dome as one picture, twice as wide as high. */
export function skyTexture(): Promise<Buffer> {
  const pixels = Buffer.alloc(WIDTH * HEIGHT * 3);
  const random = lcgRandom(77);
  const way = new Vector3();
  const sky = new Color();
  const cloud = new Color();
  for (let row = 0; row < HEIGHT; row++) {
    for (let column = 0; column < WIDTH; column++) {
      lineOfSight(column, row, way);
      clearSky(way, sky);
      if (way.y > 0) {
        sky.lerp(lit, wisps(way));
        sky.lerp(cloud, heapedCloud(way, random(), cloud));
      }
      sky.convertLinearToSRGB();
      const at = (row * WIDTH + column) * 3;
      pixels[at] = Math.round(sky.r * 255);
      pixels[at + 1] = Math.round(sky.g * 255);
      pixels[at + 2] = Math.round(sky.b * 255);
    }
  }
  // Few steps through a cloud leave grains along its edge.
  return sharp(pixels, { raw: { width: WIDTH, height: HEIGHT, channels: 3 } })
    .median(5)
    .webp({ quality: 90, smartSubsample: true })
    .toBuffer();
}

/** The place on the dome that a pixel of the texture ends up at. */
function lineOfSight(column: number, row: number, out: Vector3): Vector3 {
  const around = ((column + 0.5) / WIDTH) * Math.PI * 2;
  const down = ((row + 0.5) / HEIGHT) * Math.PI;
  return out.set(-Math.cos(around) * Math.sin(down), Math.cos(down), Math.sin(around) * Math.sin(down));
}

function clearSky(way: Vector3, out: Color): Color {
  out.copy(horizon);
  if (way.y <= 0) return out;
  out.lerp(middle, ramp(0.015, 0.3, way.y)).lerp(zenith, ramp(0.18, 0.95, way.y));
  const near = Math.max(0, way.dot(sun));
  // The fog knows no sun side, so the glow only begins above the land.
  return out.lerp(glow, ramp(0.01, 0.12, way.y) * (0.5 * near ** 28 + 0.3 * near ** 5));
}

/** Thin, torn streaks high up; they end short of the zenith, where a dome shows its seams. */
function wisps({ x, y, z }: Vector3): number {
  const seen = ramp(0.05, 0.3, y) * (1 - ramp(0.7, 0.95, y));
  if (seen === 0) return 0;
  const reach = 1 / (y + 0.12);
  const east = x * reach;
  const south = z * reach;
  const field = ramp(-0.22, 0.38, noise.octaves(east * 0.45, 21, south * 0.45, 2));
  if (field === 0) return 0;
  const drift = noise.octaves(east * 0.7 + 40, 3, south * 0.7, 2) * 0.9;
  const streaks = noise.octaves(east * 1.1 + south * 0.7 + drift, 11, (south - east * 0.6) * 4.2 + drift * 2, 5);
  return 0.5 * seen * field * ramp(-0.18, 0.57, streaks);
}

// Heaped clouds fill a layer between two heights, in kilometres.
const FLOOR = 1;
const CEILING = 1.75;
const STEPS = 16;

// Where clouds stand is asked for at every step of every line of sight, so it is laid out once as a map.
const MAP_REACH = 64;
const MAP_CELLS = 8;
const MAP_SIDE = MAP_REACH * 2 * MAP_CELLS + 1;
const heaps = Float32Array.from({ length: MAP_SIDE ** 2 }, (_, index) =>
  noise.octaves(((index % MAP_SIDE) / MAP_CELLS) * 0.66, 0.5, (Math.floor(index / MAP_SIDE) / MAP_CELLS) * 0.66, 2),
);

function heapAt(x: number, z: number): number {
  const column = clamp((x + MAP_REACH) * MAP_CELLS, 0, MAP_SIDE - 2);
  const row = clamp((z + MAP_REACH) * MAP_CELLS, 0, MAP_SIDE - 2);
  const at = Math.floor(row) * MAP_SIDE + Math.floor(column);
  const across = column % 1;
  const near = lerp(heaps[at] as number, heaps[at + 1] as number, across);
  return lerp(near, lerp(heaps[at + MAP_SIDE] as number, heaps[at + MAP_SIDE + 1] as number, across), row % 1);
}

function density(x: number, y: number, z: number, octaves: number): number {
  const level = (y - FLOOR) / (CEILING - FLOOR);
  // Flat below, round above: the cover shrinks with the height.
  const body = heapAt(x, z) * 1.45 - 0.2 - level * level * 0.6;
  if (body < -0.24) return 0;
  const billows = noise.octaves(x * 2.4, y * 2.4, z * 2.4, octaves);
  return clamp((body + billows * 0.42) * 3.4, 0, 1) * ramp(0, 0.07, level);
}

/** Follows a line of sight through the layer; returns how much of the sky behind it hides, and its colour. */
function heapedCloud(way: Vector3, jitter: number, colour: Color): number {
  const seen = ramp(0.03, 0.1, way.y) * (1 - ramp(0.42, 0.68, way.y));
  if (seen === 0) return 0;
  const enter = FLOOR / way.y;
  const step = Math.min((CEILING - FLOOR) / way.y, 7) / STEPS;
  let open = 1;
  let light = 0;
  let distance = 0;
  for (let index = 0; index < STEPS && open > 0.03; index++) {
    const reach = enter + (index + jitter) * step;
    const x = way.x * reach;
    const y = way.y * reach;
    const z = way.z * reach;
    const here = density(x, y, z, 3);
    if (here < 0.01) continue;
    let above = 0;
    for (const ahead of [0.14, 0.42]) {
      above += density(x + sun.x * ahead, y + sun.y * ahead, z + sun.z * ahead, 1) * ahead;
    }
    const stopped = open * (1 - Math.exp(-here * step * 7.5));
    light += stopped * Math.exp(-above * 3.4);
    distance += stopped * reach;
    open -= stopped;
  }
  const cover = 1 - open;
  if (cover < 0.004) return 0;
  const rim = Math.max(0, way.dot(sun)) ** 12 * open * 0.6;
  colour.copy(shadow).lerp(lit, clamp((light / cover) * 1.15 + rim, 0, 1));
  // Far clouds sink into the air before them.
  clearSky(way, behind);
  colour.lerp(behind, clamp(distance / cover / 26, 0, 0.85));
  return cover * seen;
}

const behind = new Color();
