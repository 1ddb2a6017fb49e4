import { Color, Object3D, Scene, Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { GroundFrame } from '../../../src/engine/contracts/ground-frame';
import type { SurfaceConditions } from '../../../src/engine/contracts/ground-queries';
import { CombatEffects } from '../../../src/engine/effects/combat-effects';
import { FireAndDust } from '../../../src/engine/effects/fire-and-dust';
import { FlatGround, seaLevel } from '../../../src/engine/ground-frame/flat-ground';
import { SphericalGround } from '../../../src/engine/ground-frame/spherical-ground';
import { throwUpGround } from '../../../src/engine/runtime/frame/track-spray';
import { fromLevel } from '../../../src/math/attitude';
import { getOrMake } from '../../../src/math/maps';
import { GameplayRandom } from '../../../src/math/random-streams';
import type { Point3 } from '../../../src/math/vectors';
import { AIR_MEANS, airMeans, airView, film } from '../../play/air-film';
import { findVeils } from '../../play/drawn-things';
import { GraphicsCard } from '../../play/graphics-card';
import { expectAlike, expectKnown, expectPicture } from '../../play/picture';
import { readTable, writeTable } from '../../play/tables';

const STEP = 1 / 60;
/** So much may the puffs of an effect differ in the mean: chance has its part in them. */
const SLACK = { share: 0.05, least: 0.02 };
const RADIUS = 5000;
/** Where the sea is, its bed lies so deep, m. */
const DEPTH = 6;

function planet(isWet: boolean): GroundFrame {
  const bed = RADIUS - (isWet ? DEPTH : 0);
  const upAt = (point: Point3, out = new Vector3()) => out.copy(point).normalize();
  const away = ({ x, y, z }: Point3): number => Math.hypot(x, y, z);
  return new SphericalGround({
    radius: RADIUS,
    center: new Vector3(),
    upAt,
    normalAt: upAt,
    surfacePoint: (direction, height = 0, out = new Vector3()) => out.copy(direction).setLength(bed + height),
    signedDistance: (point) => away(point) - bed,
    waterAt: (point) =>
      isWet ? ({ liquid: true, signedDistance: away(point) - RADIUS, depth: DEPTH } as never) : undefined,
  });
}

const grounds = [
  {
    at: new Vector3(3, 0, 5),
    frame: (isWet: boolean, slope = 0) =>
      new FlatGround({ height: (x) => (isWet ? -DEPTH : slope * (x - 3)), waterLevel: isWet ? seaLevel : undefined }),
  },
  // The wind blows across the picture here, too.
  { at: new Vector3(0, 0, RADIUS), frame: planet },
];

interface Stage {
  readonly air: FireAndDust;
  readonly shots: CombatEffects;
  readonly random: GameplayRandom;
  /** A place or a way: to the right of the picture, up and towards the eye, m. */
  place(x: number, y: number, z?: number): Vector3;
  way(x: number, y: number, z?: number): Vector3;
}

interface Film {
  readonly name: string;
  /** m */
  readonly letter: number;
  readonly moments: readonly number[];
  readonly isWet?: boolean;
  /** It rises to the right of the picture, by so much a metre. */
  readonly slope?: number;
  /** The share of daylight that falls on smoke. */
  readonly light?: number;
  /** The graphics level. */
  readonly quality?: number;
  /** Of the camera, m. */
  readonly away?: number;
  /** Planets have none of it. */
  readonly isFlat?: boolean;
  /** Thick smoke and fire hide the sparks and the thin smoke in them. */
  readonly without?: 'billows';
  begin?(stage: Stage): void;
  /** So many seconds since the beginning. */
  each?(stage: Stage, time: number): void;
}

const shell = (id: string, color = 0xff8855) => ({ id, color });
const burst = (id: string): Film => ({
  name: `burst-${id}`,
  letter: { he: 1, lob: 1, dart: 0.15 }[id] ?? 0.4,
  moments: [0.1, 0.4, 1.5],
  begin: ({ shots, place, way }) => shots.impact(place(0, 0.2), shell(id), way(0.9, -0.4)),
});

const blast = ({ air, place }: Stage) => air.blast(place(0, 1), 12);
const muzzle = ({ air, place, way }: Stage) => air.muzzle(place(4, 2), way(-0.7, 0.2, 0.68));

function burn({ air, place }: Stage, time: number): void {
  if (Math.round(time / STEP) % 9 !== 0) return;
  air.effects.smokePuff(place(0, 0.5), 1.6);
  air.effects.firePuff(place(0, 0.5), 1.5);
}

const films: Film[] = [
  { name: 'blast', letter: 0.9, moments: [0.06, 0.3, 1, 3], begin: blast },
  { name: 'blast-sparks', letter: 0.9, moments: [0.1, 0.4, 2], without: 'billows', begin: blast },
  {
    name: 'blast-of-a-round',
    letter: 0.9,
    moments: [0.1, 0.6],
    without: 'billows',
    begin: ({ air, place }) => air.blast(place(0, 1), 12, shell('he', 0x55ccff)),
  },
  {
    name: 'blast-in-the-air',
    letter: 1.2,
    moments: [0.3, 1.5],
    begin: ({ air, place }) => air.blast(place(0, 20), 10),
  },
  {
    name: 'blast-in-the-sea',
    letter: 0.9,
    moments: [0.1, 0.5, 1.5],
    isWet: true,
    begin: ({ air, place }) => air.blast(place(0, 0), 12),
  },
  { name: 'blast-on-a-slope', letter: 0.9, moments: [0.1, 0.3, 1], slope: 0.5, isFlat: true, begin: blast },
  {
    name: 'dust-on-a-slope',
    letter: 0.4,
    moments: [0.3, 1],
    slope: 0.6,
    isFlat: true,
    begin: ({ air, place }) => air.plumes.thud(place(0, 0), 4),
  },
  { name: 'muzzle', letter: 0.4, moments: [0.05, 0.2, 0.8], begin: muzzle },
  { name: 'muzzle-sparks', letter: 0.4, moments: [0.05, 0.2, 0.8], without: 'billows', begin: muzzle },
  {
    name: 'muzzle-flash',
    letter: 0.4,
    moments: [0.05, 0.4],
    begin: ({ shots, place, way }) => shots.muzzle(place(-5, 2), way(0.98, 0.2), shell('ap')),
  },
  {
    name: 'fire',
    letter: 0.6,
    moments: [0.5, 3],
    each: burn,
  },
  { name: 'fire-sparks', letter: 0.3, moments: [0.5], without: 'billows', each: burn },
  // Less of both, but not nothing.
  { name: 'fire-from-afar', letter: 0.6, moments: [3], away: 200, each: burn },
  { name: 'blast-on-a-weak-phone', letter: 0.9, moments: [0.1, 0.6], quality: 0, begin: blast },
  ...['grass', 'river', 'clay', 'silt', 'oil'].map(
    (kind): Film => ({
      name: `tracks-on-${kind}`,
      isFlat: true,
      letter: 0.3,
      moments: [0.6],
      each({ air, random, place }, time) {
        // The tracks stand on the bed.
        const depth = { grass: 0, river: 1.5 }[kind] ?? 0.5;
        const surface = { kind, depth } as SurfaceConditions;
        if (Math.round(time / STEP) % 2 === 0)
          throwUpGround(air.effects, random, place(3, 0), Math.PI / 2, surface, depth);
      },
    }),
  ),
  {
    name: 'sparks',
    letter: 0.4,
    moments: [0.05, 0.25],
    begin({ air, place }) {
      air.effects.sparkBurst(place(0, 1));
      air.effects.spawnShockRing(place(0, 0), 6, 0.5, 0x66ccff);
    },
  },
  {
    name: 'wall-breaks',
    letter: 0.5,
    moments: [0.2, 1.5],
    begin({ air, place }) {
      air.plumes.crumble(place(-3, 3), 2, new Color(0x9a5a3c));
      air.plumes.thud(place(4, 0.5), 2);
    },
  },
  {
    name: 'hit-in-a-cave',
    letter: 0.9,
    moments: [1.2],
    light: 0.2,
    begin(stage) {
      blast(stage);
      stage.shots.impact(stage.place(-9, 0), shell('he'), stage.way(0.5, -0.8));
    },
  },
  {
    name: 'steam-blows-off',
    letter: 0.3,
    moments: [1],
    each({ air, place, way }, time) {
      if (Math.round(time / STEP) % 9 === 0) air.plumes.cloud(place(-4, 1), way(5, 2), 0.6, 2, new Color(0xdde4e8));
    },
  },
  {
    name: 'bricks-break',
    letter: 0.3,
    moments: [0.3],
    begin: ({ air, place }) => air.plumes.crumble(place(0, 2), 2, new Color(0x9a3a1c)),
  },
  {
    name: 'wreck-drops-into-the-sea',
    letter: 0.5,
    moments: [0.3],
    isWet: true,
    begin: ({ air, place }) => air.plumes.thud(place(0, 0), 3),
  },
  {
    name: 'column-of-ash',
    letter: 2,
    moments: [1, 5],
    each({ air, place }, time) {
      if (Math.round(time / STEP) % 30 === 0) air.plumes.ashColumn(place(0, 2), 6);
    },
  },
  ...['ap', 'he', 'lob', 'buck', 'clusterlet', 'dart', 'ring'].map(burst),
  {
    name: 'cluster-opens',
    letter: 0.4,
    moments: [0.1, 0.6],
    begin: ({ shots, place, way }) => shots.open(place(0, 3), way(20, -2), shell('cluster')),
  },
  {
    name: 'trail',
    letter: 0.5,
    moments: [0.3, 1.2],
    each({ shots, place, way }, time) {
      if (Math.round(time / STEP) % 3 !== 0 || time > 0.3) return;
      shots.trail({ p: place(60 * time - 9, 4), v: way(60, 0), m: new Object3D(), ammo: shell('he') });
    },
  },
];

function record(
  { name, letter, moments, isWet = false, slope, light, quality = 2, away = 40, without, begin, each }: Film,
  { at, frame }: (typeof grounds)[number],
) {
  const scene = new Scene();
  const ground = frame(isWet, slope);
  const up = ground.up(at, new Vector3());
  const way: Stage['way'] = (x, y, z = 0) => fromLevel(up, x, y, z, new Vector3());
  const place: Stage['place'] = (x, y, z) => way(x, y, z).add(at);
  const air = new FireAndDust({ scene, eye: place(0, 10, away), ground, quality: () => quality, light });
  const upAt = (point: Point3, out = new Vector3()) => ground.up(point, out);
  const shots = new CombatEffects(scene, { surface: { upAt }, light });
  const stage = { air, shots, random: new GameplayRandom(5), place, way };
  const run = (seconds: number, beforeStep?: () => void): void => {
    for (let step = Math.round(seconds / STEP); step > 0; step--) {
      beforeStep?.();
      air.update(STEP);
      shots.update(STEP);
    }
  };
  // Nothing of what was there before may cling to the next effect.
  air.blast(place(-90, 1), 9);
  shots.impact(place(90, 0), shell('he', 0x00ff00), way(9, 0));
  for (let puff = 0; puff < 90; puff++) shots.trail({ p: place(90, 9), v: way(0, 99), m: new Object3D() });
  run(15);
  // A card keeps what it was sent until it is told of something new.
  const card = new GraphicsCard(1);
  card.draw(scene);
  begin?.(stage);
  let time = 0;
  const play = (seconds: number): void => {
    run(seconds, () => {
      each?.(stage, time);
      time += STEP;
    });
  };
  const means: [string, number[]][] = [];
  const pictures = film(moments, play, () => {
    card.draw(scene);
    for (const [layer, numbers] of airMeans(scene, at)) means.push([`${name} ${time.toFixed(1)} ${layer}`, numbers]);
    return airView(scene, at, { letter, up, without });
  });
  expect([...card.outdated, ...findVeils(scene)]).toEqual([]);
  return { pictures, means };
}

const onPlain = new Map<string, ReturnType<typeof record>>();
const recordOnPlain = (effect: Film) => getOrMake(onPlain, effect.name, () => record(effect, grounds[0]!));

test.each(films)('$name, and the same on the side of a planet', async (effect) => {
  const { pictures } = recordOnPlain(effect);
  await expectPicture(`effects/${effect.name}`, pictures);
  // It bends away below.
  if (!effect.isFlat) expectAlike(record(effect, grounds[1]!).pictures, pictures, 10);
});

test('each has as much smoke, fire and dust as always, as thick, as wide, as far away and in such colours', async () => {
  const now = writeTable(
    AIR_MEANS,
    films.flatMap((effect) => recordOnPlain(effect).means),
  );
  await expectKnown('effects/means', now, (known) => {
    const [rows, others] = [readTable(now), readTable(known)];
    const isAlike = ([row, numbers]: [string, number[]]): boolean =>
      numbers.every((number, at) => {
        const other = others.get(row)?.[at] ?? Number.NaN;
        return Math.abs(number - other) <= SLACK.least + SLACK.share * Math.abs(other);
      });
    return rows.size === others.size && [...rows].every(isAlike);
  });
});
