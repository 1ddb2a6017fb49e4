import sharp from 'sharp';
import { Color, Vector3 } from 'three';
import { lcgRandom } from '../../src/math/random-streams.ts';
import { clamp, smoothstep } from '../../src/math/scalars.ts';
import { LatticeNoise } from './lattice-noise.ts';
import { type CloudSight, HeapedClouds } from './sky-clouds.ts';

const WIDTH = 4096;
const HEIGHT = WIDTH / 4;

/** Where the game's sun stands, whatever the tank's place. */
const sun = new Vector3(640, 420, 364).normalize();

const zenith = new Color('#3f84c6');
const middle = new Color('#82b5de');
/** The game's fog: land and sky must meet without a line. */
const horizon = new Color('#c3d5e2');
const glow = new Color('#ffe3ba');
const lit = new Color('#fffaf0');
const skyLit = new Color('#bccce0');
const shadow = new Color('#93abc4');

const noise = new LatticeNoise(lcgRandom(1916));

const ramp = (from: number, to: number, value: number): number => smoothstep(clamp((value - from) / (to - from), 0, 1));

/** The dome from the zenith down to the horizon. Below it all is haze, which the lowest row stands for. */
export function skyTexture(): Promise<Buffer> {
  const pixels = Buffer.alloc(WIDTH * HEIGHT * 3);
  const clouds = new HeapedClouds(sun);
  const way = new Vector3();
  const sky = new Color();
  for (let row = 0; row < HEIGHT; row++) {
    for (let column = 0; column < WIDTH; column++) {
      lineOfSight(column, row, way);
      clearSky(way, sky);
      sky.lerp(lit, wisps(way));
      addClouds(clouds, way, sky);
      sky.convertLinearToSRGB();
      const at = (row * WIDTH + column) * 3;
      pixels[at] = Math.round(sky.r * 255);
      pixels[at + 1] = Math.round(sky.g * 255);
      pixels[at + 2] = Math.round(sky.b * 255);
    }
  }
  return sharp(pixels, { raw: { width: WIDTH, height: HEIGHT, channels: 3 } })
    .webp({ quality: 95, smartSubsample: true })
    .toBuffer();
}

/** The place on the dome that a pixel of the texture ends up at. */
function lineOfSight(column: number, row: number, out: Vector3): Vector3 {
  const around = ((column + 0.5) / WIDTH) * Math.PI * 2;
  const down = ((row + 0.5) / HEIGHT) * (Math.PI / 2);
  return out.set(-Math.cos(around) * Math.sin(down), Math.cos(down), Math.sin(around) * Math.sin(down));
}

function clearSky(way: Vector3, out: Color): Color {
  out.copy(horizon);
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
  return 0.38 * seen * field * ramp(-0.18, 0.57, streaks);
}

const sight: CloudSight = { cover: 0, sun: 0, sky: 0, distance: 0 };
const cloud = new Color();

/** Paints what a line of sight meets of the clouds over the sky behind them. */
function addClouds(clouds: HeapedClouds, way: Vector3, sky: Color): void {
  const seen = ramp(0.034, 0.075, way.y);
  if (seen === 0 || clouds.look(way, sight).cover === 0) return;
  const rim = Math.max(0, way.dot(sun)) ** 8 * (1 - sight.cover);
  cloud.copy(shadow).lerp(skyLit, sight.sky);
  cloud.lerp(lit, clamp(sight.sun ** 1.25 + rim, 0, 1));
  // Far clouds sink into the air before them.
  sky.lerp(cloud, seen * sight.cover * (1 - ramp(0, 32, sight.distance)));
}
