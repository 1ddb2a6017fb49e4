import { Group, Scene } from 'three';
import { test } from 'vitest';
import { dropBox } from '../../physics/small-worlds';
import { Diary, expectFilm } from '../../structures/film';
import { type Controls, type Start, TestDrive } from './test-drive';

const LEVEL = { x: 0, y: 0, z: 0, w: 1 };
const MIDDLE = { x: 0, y: 0, z: 0 };
const MUD = { grip: 0.4, drag: 0.9, depth: 0.4 };

/** What the driver does from some second on. */
type Hands = readonly [second: number, controls: Controls & { lowGear?: boolean }];

interface Drive {
  name: string;
  seconds?: number;
  height?: (x: number, z: number) => number;
  start?: Start;
  prepare?(drive: TestDrive): void;
  hands: readonly Hands[];
}

/** A box of masonry in its way, with its foot on the ground. */
function build({ physics }: TestDrive, z: number, [x, y, depth]: readonly [number, number, number]): void {
  physics.block(physics.compound({ x: 0, y: y / 2, z }, LEVEL), { x, y, z: depth }, MIDDLE);
}

/** Lying on its side or on its roof, by so many degrees. */
const overturn =
  (degrees: number) =>
  ({ tank }: TestDrive): void => {
    tank.quaternion.setFromEuler(0, 0, (degrees * Math.PI) / 180);
  };

test.each<Drive>([
  {
    name: 'on-level-ground',
    start: { z: -60 },
    hands: [
      [0, { throttle: 1 }],
      [4, { throttle: 1, steer: 1 }],
      [5, { steer: -1 }],
      [7, {}],
      [10, { throttle: -1, steer: 0.5 }],
      [13, { throttle: -1, brake: true }],
    ],
  },
  {
    name: 'over-hills',
    height: (x, z) => 2 * Math.sin(z / 9) + Math.sin(x / 7 + z / 13),
    start: { z: -60 },
    hands: [
      [0, { throttle: 1 }],
      [6, { throttle: 0.6, steer: -0.5 }],
      [9, {}],
    ],
  },
  {
    name: 'into-mud',
    start: { z: -60, tank: 'scout' },
    hands: [
      [0, { throttle: 1 }],
      [4, { throttle: 1, soil: MUD }],
      [8, { throttle: 1, steer: 1, soil: MUD }],
      [12, { soil: MUD }],
    ],
  },
  {
    name: 'with-a-torn-track',
    prepare: ({ physics }) => Object.assign(physics, { trackHealth: [1, 0] }),
    hands: [
      [0, { throttle: 1 }],
      [4, { steer: 1 }],
      [8, { throttle: -1 }],
      [12, {}],
    ],
  },
  {
    name: 'over-kerbs-and-against-a-wall',
    prepare(drive) {
      for (const z of [10, 20, 30]) build(drive, z, [12, 0.5, 3]);
      build(drive, 50, [12, 5, 1]);
    },
    hands: [
      [0, { throttle: 0.6 }],
      [12, { throttle: -0.6 }],
    ],
  },
  {
    name: 'on-its-belly-over-a-ridge',
    height: (_x, z) => 6 - 0.9 * Math.abs(z),
    hands: [
      [0, {}],
      [3, { throttle: 1, stalled: 1 }],
      [9, { throttle: -1, stalled: 1 }],
    ],
  },
  {
    name: 'in-low-gear-through-a-house',
    prepare(drive) {
      build(drive, 12, [12, 4, 6]);
      dropBox(drive.physics, [0, 0.5, 24]);
    },
    hands: [
      [0, { throttle: 1 }],
      [3, { throttle: 1, lowGear: true }],
      [5, { throttle: 0.5, steer: 1 }],
      [6, { brake: true }],
      [10, { throttle: 1, lowGear: true }],
    ],
  },
  {
    name: 'in-low-gear-that-ends-in-a-house',
    prepare: (drive) => build(drive, 44, [30, 8, 70]),
    hands: [[0, { throttle: 1, lowGear: true }]],
  },
  {
    name: 'out-of-a-house-in-which-it-was-left',
    seconds: 8,
    prepare: (drive) => build(drive, 18, [30, 8, 18]),
    hands: [
      [0, { throttle: 1, lowGear: true }],
      [3, {}],
    ],
  },
  {
    name: 'in-low-gear-between-two-towers',
    seconds: 8,
    prepare({ physics }) {
      const towers = physics.compound({ x: 0, y: 4, z: 20 }, LEVEL);
      for (const x of [-8, 8]) physics.block(towers, { x: 4, y: 8, z: 24 }, { x, y: 0, z: 0 });
    },
    hands: [
      [0, { throttle: 1, lowGear: true }],
      [2.5, { brake: true }],
    ],
  },
  {
    name: 'in-low-gear-up-a-cliff',
    // Its five seconds are not over yet.
    seconds: 4.8,
    height: (_x, z) => 2.7 * z,
    hands: [
      [0, { lowGear: true }],
      [1, { throttle: 1 }],
      [2, {}],
      [3, { steer: 1 }],
      [4, { throttle: 1, brake: true }],
    ],
  },
  {
    name: 'in-low-gear-across-a-hillside',
    seconds: 4.8,
    height: (x) => 0.6 * x,
    hands: [
      [0, { throttle: 1, lowGear: true }],
      [2, { throttle: 0.5, steer: 1 }],
    ],
  },
  ...[90, 150, 180].map((degrees) => ({
    name: `in-low-gear-after-it-has-turned-over-by-${degrees}`,
    prepare: overturn(degrees),
    hands: [
      [0, { throttle: 1 }],
      [3, { throttle: 0.5, lowGear: true }],
      [6, { lowGear: false }],
    ] as const,
  })),
])('a tank $name', async ({ name, seconds = 16, height, start, prepare, hands }) => {
  const drive = new TestDrive(height, start);
  prepare?.(drive);
  const { physics, tank: chassis } = drive;
  const { wheelInfos } = physics.vehicle!;
  const tank = new Group();
  new Scene().add(tank);
  physics.sync(tank, chassis);
  let controls: Controls = {};
  const pressed = (): number =>
    wheelInfos.reduce((sum, wheel) => sum + wheel.suspensionRestLength - wheel.suspensionLength, 0);
  await expectFilm(`../drives/${name}`, {
    seconds,
    diary: new Diary(),
    debris: [],
    movers: { tank },
    step(time) {
      drive.go(time, controls);
      physics.sync(tank, chassis);
    },
    figures: {
      'm/s ahead': () => drive.speed,
      'm/s back': () => -drive.speed,
      'hardest jolt, tens of m/s²': () => drive.hardest / 10,
      'wheels that stand': () => wheelInfos.filter(({ isInContact }) => isInContact).length,
      'springs pressed, cm': () => 25 * pressed(),
      'weighs, t': () => chassis.mass / 1000,
      'passes through things': () => (chassis.collisionResponse ? 0 : 9),
      'low gear: s left': () => physics.recoveryCharge.remaining,
      'low gear: s to wait': () => physics.recoveryCharge.cooldown,
      'low gear: has hold': () => (physics.crawlContact ? 9 : 0),
      'low gear: slope, tens of °': () => physics.crawlSlope / 10,
    },
    deeds: hands.map(([second, { lowGear, ...next }]) => [
      second,
      () => {
        controls = next;
        if (lowGear !== undefined) physics.setCrawl(lowGear);
      },
    ]),
  });
});
