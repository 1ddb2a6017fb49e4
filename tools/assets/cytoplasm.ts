/*
 * Paints a panorama of the inside of a cell and returns it as WebP bytes. The painters add linear
 * light to one shared float buffer, so spots may overlap freely, and the sum is pressed into 8
 * bits at the very end. Vesicles and neurons draw from one seeded stream, so changing the number
 * or order of draws alters what is painted after.
 */
import sharp from 'sharp';
import { Vector3 } from 'three';
import { lcgRandom } from '../../src/math/random-streams.ts';
import { clamp, smoothBetween } from '../../src/math/scalars.ts';
import type { Triple } from '../../src/math/vectors.ts';
import { LatticeNoise } from './lattice-noise.ts';

const WIDTH = 2048;
/**
 * Half the width gives a pixel the same angle both ways at the equator; paintSpot relies on it
 * when it uses HEIGHT / PI for columns too.
 */
const HEIGHT = WIDTH / 2;
const NEURONS = 22;
const VESICLES = 170;

/** Linear light for each pixel. All is drawn by its angle on the sphere, so there is no seam and no pinched pole. */
type Light = Float32Array;

/**
 * Scratch vector that wayOf overwrites and returns, to spare an allocation for each pixel. Use the
 * result before the next call; anyWay makes a new one because its callers keep it.
 */
const way = new Vector3();

function wayOf(column: number, row: number): Vector3 {
  return way.setFromSphericalCoords(1, (Math.PI * (row + 0.5)) / HEIGHT, (2 * Math.PI * (column + 0.5)) / WIDTH);
}

/**
 * The arc cosine spreads the directions evenly over the sphere; an even polar angle would crowd
 * them at the poles.
 */
function anyWay(random: () => number): Vector3 {
  return new Vector3().setFromSphericalCoords(1, Math.acos(2 * random() - 1), 2 * Math.PI * random());
}

function addLight(light: Light, column: number, row: number, colour: Triple, strength: number): void {
  for (let channel = 0; channel < 3; channel++)
    light[3 * (row * WIDTH + column) + channel]! += strength * colour[channel]!;
}

/** Murk, and membranes seen edge-on: the zero lines of a noise, each a double layer with a glow. */
function paintMembranes(light: Light): void {
  const noise = new LatticeNoise(lcgRandom(5077));
  for (let row = 0; row < HEIGHT; row++) {
    for (let column = 0; column < WIDTH; column++) {
      const { x, y, z } = wayOf(column, row);
      const murk = noise.octaves(1.4 * x + 9, 1.4 * y + 9, 1.4 * z + 9, 3);
      const sheet = Math.abs(noise.octaves(2.3 * x + 31, 2.3 * y + 17, 2.3 * z + 5, 2));
      // Peaks at 0.022 on either side of the zero line make the double layer: about 1.63 there
      // against 0.82 on the line itself. The second term is the wide glow.
      const layers = Math.exp(-(((sheet - 0.022) / 0.011) ** 2)) + 0.8 * Math.exp(-sheet / 0.09);
      addLight(light, column, row, [0.012, 0.062, 0.075], 1 + 0.9 * murk);
      addLight(light, column, row, [0.05, 0.018, 0.06], smoothBetween(0, -0.5, murk));
      addLight(light, column, row, [0.035, 0.1, 0.085], layers * smoothBetween(-0.45, 0.4, murk));
    }
  }
}

/** A round spot of that angular radius; `profile` gives its light by the share of the way out. */
function paintSpot(light: Light, at: Vector3, radius: number, colour: Triple, profile: (out: number) => number): void {
  const polar = Math.acos(clamp(at.y, -1, 1));
  // Such a spot can touch every column, and the arc sine below would get a value above 1, so the
  // whole row is searched.
  const holdsPole = Math.sin(polar) <= Math.sin(radius);
  const half = holdsPole
    ? WIDTH / 2
    : Math.ceil((Math.asin(Math.sin(radius) / Math.sin(polar)) * HEIGHT) / Math.PI) + 1;
  const middle = Math.round((Math.atan2(at.x, at.z) * HEIGHT) / Math.PI);
  const last = Math.min(HEIGHT - 1, ((polar + radius) * HEIGHT) / Math.PI);
  for (let row = Math.max(0, Math.floor(((polar - radius) * HEIGHT) / Math.PI)); row <= last; row++) {
    // Leaves out +half, so a full row visits each column once and lights no pixel twice.
    for (let aside = -half; aside < half; aside++) {
      // Middle and aside can each be as low as -WIDTH / 2; the added widths keep the remainder
      // from going negative.
      const column = (middle + aside + 2 * WIDTH) % WIDTH;
      const out = wayOf(column, row).distanceTo(at) / radius;
      if (out < 1) addLight(light, column, row, colour, profile(out));
    }
  }
}

const glow = (strength: number) => (out: number) => strength * (1 - out * out) ** 3;
/**
 * Faint inside and bright towards the rim, then faded out over the last tenth.
 */
const bubble = (out: number) => (0.15 + out ** 6) * smoothBetween(1, 0.9, out);

/** A fibre that wanders, thins and forks, and ends in a spark. */
function paintFibre(
  light: Light,
  random: () => number,
  from: Vector3,
  heading: Vector3,
  width: number,
  colour: Triple,
) {
  const at = from.clone();
  let bend = 0;
  // Thinning ends the loop: the thickest fibre, 0.018, takes 161 steps.
  for (let thickness = width; thickness > 0.0042; thickness *= 0.991) {
    // Keeps most of the last bend, so the fibre curves instead of trembling; the bend stays below
    // 0.25 rad.
    bend = 0.9 * bend + 0.05 * (random() - 0.5);
    at.addScaledVector(heading, 0.4 * thickness).normalize();
    // Lays the heading flat on the sphere again after the step. This changes the caller's vector,
    // hence the clones passed in.
    heading.projectOnPlane(at).normalize().applyAxisAngle(at, bend);
    paintSpot(light, at, thickness, colour, glow(0.36));
    if (random() > 0.028) continue;
    const fork = heading.clone().applyAxisAngle(at, random() < 0.5 ? 0.7 : -0.7);
    // The fork is drawn to its end before this fibre goes on. Being thinner, it must end too; from
    // below 0.006 it is just a spark.
    paintFibre(light, random, at, fork, 0.7 * thickness, colour);
  }
  paintSpot(light, at, 0.007, [0.42, 0.25, 0.08], glow(random()));
}

function paintNeuron(light: Light, random: () => number, soma: Vector3): void {
  const nearness = 0.35 + 0.65 * random();
  const colour: Triple = [0.1 * nearness, 0.2 * nearness, 0.17 * nearness];
  const heading = anyWay(random).cross(soma).normalize();
  for (let arm = 0; arm < 6; arm++) {
    // The turns add up: six of about 1.05 rad go roughly once round the soma.
    heading.applyAxisAngle(soma, 0.7 + 0.7 * random());
    paintFibre(light, random, soma, heading.clone(), 0.007 + 0.011 * nearness, colour);
  }
  paintSpot(light, soma, 0.2 * nearness, colour, glow(0.22));
  paintSpot(light, soma, 0.05 * nearness, colour, glow(1));
  paintSpot(light, soma, 0.024 * nearness, [0.6, 0.24, 0.1], glow(nearness));
}

/** The inside of a cell, all round: dim membranes, vesicles and branching neurons. */
export async function cytoplasmTexture(): Promise<Uint8Array> {
  const light = new Float32Array(3 * WIDTH * HEIGHT);
  const random = lcgRandom(8821);
  paintMembranes(light);
  for (let index = 0; index < VESICLES; index++) {
    paintSpot(light, anyWay(random), 0.01 + 0.07 * random() ** 4, [0.04, 0.08, 0.085], bubble);
  }
  for (let index = 0; index < NEURONS; index++) {
    // Equal steps in height and a turn of 2.4 rad, close to the golden angle, spread the neurons
    // evenly before they are jittered.
    const even = new Vector3().setFromSphericalCoords(1, Math.acos(1 - (2 * index + 1) / NEURONS), 2.4 * index);
    paintNeuron(light, random, even.addScaledVector(anyWay(random), 0.2).normalize());
  }
  // The exponential rolls bright sums off below 255 instead of clipping them, then gamma is
  // applied: a light of 1 becomes 207.
  const pixels = Uint8Array.from(light, (value) => 255 * (1 - Math.exp(-value)) ** (1 / 2.2));
  return sharp(pixels, { raw: { width: WIDTH, height: HEIGHT, channels: 3 } })
    .webp({ quality: 80 })
    .toBuffer();
}
