import { Body, Quaternion, Vec3 } from 'cannon-es';
import { Group, Scene, Vector3 } from 'three';
import { test } from 'vitest';
import type { DriveControls } from '../../../src/engine/contracts/control-state';
import type { PlanetPhysics } from '../../../src/worlds/planet-trajectory';
import { Diary, expectFilm } from '../../engine/structures/film';
import { expectTable, writeTable } from '../../play/tables';
import { cellGround, planet, play, STEP } from './planets';

const cell = cellGround();
const { locations } = cell;
const [lagoon] = locations.lakes;
const DESERT = cell.topography!.biomes[1]!.normal;
const ARRIVAL = new Vector3(0, 1, 0);

/** What the driver does from some second on. */
type Hands = readonly [second: number, controls: Partial<DriveControls>];

interface Drive {
  name: string;
  seconds?: number;
  /** So many m short of a place, with the nose to it. */
  towards?: Vector3;
  short?: number;
  prepare?(physics: PlanetPhysics): unknown;
  hands: readonly Hands[];
  /** What happens meanwhile. */
  deeds?: readonly (readonly [second: number, deed: (physics: PlanetPhysics) => unknown])[];
}

/** As the game's own driver does. */
function feelGround(physics: PlanetPhysics): void {
  const { grip, immersion } = locations.surface(physics.rootPosition());
  Object.assign(physics, { surfaceGrip: grip, liquidDepth: immersion });
}

function stand(towards: Vector3, short: number): PlanetPhysics {
  const aside = new Vector3(0.3, 0.2, 1).cross(towards).normalize();
  const normal = towards
    .clone()
    .addScaledVector(aside, short / cell.radius)
    .normalize();
  return planet(cell, { normal, forward: aside.negate() });
}

const THERE_AND_BACK: readonly Hands[] = [
  [0, { throttle: 1 }],
  [8, { throttle: 1, steer: 1 }],
  [10, { throttle: -1 }],
  [14, {}],
];

test.each<Drive>([
  { name: 'round-the-arrival', hands: THERE_AND_BACK },
  { name: 'through-a-lake', towards: lagoon!.position.clone().normalize(), short: 45, hands: THERE_AND_BACK },
  { name: 'over-the-dunes', towards: DESERT, short: 40, hands: THERE_AND_BACK },
  {
    name: 'with-a-torn-track',
    seconds: 8,
    prepare: (physics) => Object.assign(physics, { trackHealth: [1, 0] }),
    hands: [
      [0, { throttle: 1 }],
      [2.5, { steer: 1 }],
      [4.5, { throttle: -1 }],
      [7, {}],
    ],
  },
  {
    name: 'with-a-broken-gearbox',
    prepare: (physics) => Object.assign(physics, { moduleFactors: { turn: 0.4 } }),
    hands: [
      [0, { steer: 1 }],
      [4, { throttle: 1 }],
      [9, { throttle: 1, steer: -1 }],
      [13, {}],
    ],
  },
  {
    name: 'in-low-gear-until-it-ends',
    seconds: 8,
    prepare: (physics) => physics.setCrawl(true),
    hands: [[0, { throttle: 1 }]],
  },
  {
    name: 'after-a-blast-has-thrown-it-up',
    seconds: 8,
    // On the side of the planet.
    towards: locations.routeNormal(1.2),
    prepare({ tank }) {
      tank!.vectorToWorldFrame(new Vec3(0, 9, 0), tank!.velocity);
      tank!.vectorToWorldFrame(new Vec3(0.5, 0, 2.5), tank!.angularVelocity);
    },
    hands: [[0, { throttle: 1 }]],
  },
  {
    name: 'from-its-roof',
    seconds: 8,
    prepare({ tank }) {
      tank!.position.copy(tank!.pointToWorldFrame(new Vec3(0, -1.2, 0)));
      tank!.quaternion.mult(new Quaternion().setFromAxisAngle(Vec3.UNIT_Z, Math.PI), tank!.quaternion);
    },
    hands: [[0, { throttle: 1 }]],
    deeds: [[1, (physics) => physics.recover()]],
  },
])('a tank drives $name', async ({ name, seconds = 16, towards = ARRIVAL, short = 0, prepare, hands, deeds = [] }) => {
  const physics = stand(towards, short);
  play(physics, 1);
  prepare?.(physics);
  const rig = { g: new Group() };
  new Scene().add(rig.g);
  physics.syncTank(rig);
  const diary = new Diary();
  diary.level.copy(rig.g.quaternion).invert();
  const hand = { controls: {} };
  const nose = new Vec3();
  const speed = (): number => physics.tank!.vectorToWorldFrame(Vec3.UNIT_Z, nose).dot(physics.tank!.velocity);
  await expectFilm(`../drives/planet/${name}`, {
    seconds,
    diary,
    debris: [],
    movers: { tank: rig.g },
    step(time) {
      for (let step = 0; step < Math.round(time / STEP); step++) {
        feelGround(physics);
        physics.step(STEP, hand.controls);
      }
      physics.syncTank(rig);
    },
    figures: {
      'm/s ahead': speed,
      'm/s back': () => -speed(),
      'm under water': () => physics.liquidDepth,
      'wheels that stand': () => physics.vehicle!.wheelsInContact(),
      'weighs, t': () => physics.tank!.mass / 1000,
    },
    deeds: [
      ...hands.map(([second, next]) => [second, () => Object.assign(hand, { controls: next })] as const),
      ...deeds.map(([second, deed]) => [second, () => deed(physics)] as const),
    ].sort(([one], [other]) => one - other),
  });
});

test('every region carries, holds and turns the tank as it always has', async () => {
  const biomes = cell.topography!.biomes.filter(({ id }) => id !== 'forest');
  const rows = [...locations.locations, ...biomes].map(({ name, normal }): [string, number[]] => {
    const physics = planet(cell, { normal });
    play(physics, 1);
    const { position, quaternion } = physics.tank!;
    const start = new Body({ position, quaternion });
    const drive = (seconds: number, controls: Partial<DriveControls>) =>
      play(physics, seconds, () => feelGround(physics) ?? controls);
    drive(2, { throttle: 1 });
    const way = position.distanceTo(start.position);
    const speed = physics.tank!.velocity.length();
    drive(1, { throttle: 1, steer: 1 });
    const nose = start.vectorToLocalFrame(physics.tank!.vectorToWorldFrame(Vec3.UNIT_Z));
    const turned = (180 * Math.atan2(nose.x, nose.z)) / Math.PI;
    return [name, [way, speed, turned, physics.liquidDepth].map((value) => Number(value.toFixed(1)))];
  });
  await expectTable('planet/regions-driven', writeTable(['m', 'm/s', '° turned', 'm deep'], rows), {
    least: [0.5, 0.5, 4, 0.2],
    share: 0.08,
  });
});
