import { Box3, PerspectiveCamera, Vector3 } from 'three';
import { test } from 'vitest';
import { ChaseCamera, type ChaseFrame } from '../../../../src/engine/rendering/cameras/chase-camera';
import { ShellCamera } from '../../../../src/engine/rendering/cameras/shell-camera';
import { ShotOrbit } from '../../../../src/engine/rendering/cameras/shot-orbit';
import type { Triple } from '../../../../src/math/vectors';
import { expectKnown } from '../../../play/picture';
import { readTable, writeTable } from '../../../play/tables';
import { plainTank } from '../../plain-tank';
import { among } from './among-walls';

const FRAME = 1 / 60;
/** The camera is on its way after something has happened, nearly there, and at rest; s. */
const LOOKS = [0.15, 0.5, 3];
/** Where the camera is, seen from its subject, m; and where it looks, in hundredths. */
const COLUMNS = ['aside', 'up', 'ahead', 'to aside', 'to up', 'to ahead'];
/** So much may they differ, and by this share. */
const SLACK = { least: [0.5, 0.5, 0.5, 4, 4, 4], share: 0.04 };

/** The drawn frame is so long before the last step, s. */
const LAG = 0.015;

const rig = {
  ...{ distances: [19, 13], rise: 7, turret: 3.4, gaze: 38 },
  ...{ clearance: 2.6, sightClearance: 0.35 },
};

type Row = [name: string, numbers: number[]];

/** What the player sees from now on; `show` passes a frame, and answers where its subject is. */
function watch(name: string, eye: Vector3, gaze: Vector3, show: () => Vector3): Row[] {
  let time = 0;
  return LOOKS.map((look) => {
    let subject = new Vector3();
    for (; time < look; time += FRAME) subject = show();
    const way = gaze.clone().sub(eye).setLength(100);
    return [
      `${name}, ${look} s`,
      [...eye.clone().sub(subject), ...way].map((value) => Math.round(10 * value) / 10 || 0),
    ];
  });
}

const wallAt = (z: number): Box3 => new Box3(new Vector3(-40, 0, z - 1), new Vector3(40, 40, z));

interface Drive {
  /** Until then. */
  wallsBefore?: readonly Box3[];
  /** Held upright. */
  onPhone?: boolean;
  walls?: readonly Box3[];
  hill?: number;
  /** Of a bridge over the camera's place, m. */
  deck?: number;
  tank?: { yaw?: number; ty?: number; elev?: number };
  frame?: Partial<ChaseFrame>;
}

/** What happens to a tank that the camera has come to rest behind. */
const drives: Record<string, Drive> = {
  'a tank stands': {},
  'its turret turns left': { tank: { ty: 1.2 } },
  'its hull turns right': { tank: { yaw: -0.8 } },
  'its gun rises': { tank: { elev: 0.6 } },
  'its gun sinks': { tank: { elev: -0.15 } },
  'the camera comes nearer': { frame: { mode: 1 } },
  'the gunner looks aside': { tank: { ty: 0.5, elev: 0.2 }, frame: { isSighting: true } },
  'it has driven on': { frame: { tank: new Vector3(0, 0, 8) } },
  'it is put elsewhere': { frame: { tank: new Vector3(90, 4, -70), isCut: true } },
  'it aims while the game rests': { tank: { ty: 1.2 }, frame: { isPaused: true } },
  'a hill rises behind it': { hill: 12 },
  'it stands before a low bridge': { deck: 6.5 },
  'a wall rises behind it': { walls: [wallAt(-10)] },
  'a wall rises at its back': { walls: [wallAt(-4)] },
  'it leaves a wall': { wallsBefore: [wallAt(-4)] },
  'a wrecked one is put elsewhere': {
    wallsBefore: [wallAt(-4)],
    frame: { tank: new Vector3(90, 4, -70), isCut: true },
  },
  'a phone shows it aim over a wall': { onPhone: true, walls: [wallAt(-7)], tank: { elev: 0.6 } },
};

function drive(name: string, what: Drive): Row[] {
  const { onPhone = false, wallsBefore = [], walls = [], hill = 0, deck = 0, tank, frame } = what;
  let obstacles = among(...wallsBefore);
  let height = 0;
  const player = { t: plainTank(), yaw: 0, ty: 0, elev: 0 };
  const chase = new ChaseCamera(
    {
      player,
      physics: {
        cameraFraction: (from, to) => obstacles.cameraFraction(from, to),
        cameraPointClear: (point) => obstacles.cameraPointClear!(point),
      },
      touch: onPhone,
      floor: (_, z, turretHeight) => (z < -8 ? Math.max(height, turretHeight < deck ? 0 : deck) : 0),
    },
    rig,
  );
  const [camera, gaze] = [new PerspectiveCamera(62, onPhone ? 9 / 16 : 16 / 9), new Vector3()];
  const now: ChaseFrame = {
    ...{ dt: FRAME, tank: new Vector3(), mode: 0 },
    ...{ isSighting: false, isPaused: false, isCut: true },
  };
  const show = (): Vector3 => {
    player.t.g.position.copy(now.tank);
    player.t.g.rotation.y = player.yaw;
    chase.follow(camera, gaze, now);
    now.isCut = false;
    return now.tank;
  };
  for (let count = 0; count < 120; count++) show();
  obstacles = among(...walls);
  height = hill;
  Object.assign(player, tank);
  Object.assign(now, frame);
  return watch(name, camera.position, gaze, show);
}

interface Flight {
  way?: Triple;
  /** From the moment on in which it is watched. */
  turn?: Triple;
  hand?(orbit: ShotOrbit): void;
  /** So large is the blast with which it ends, m. */
  blast?: number;
  /** The way of the next round, fired as the blast is looked at. */
  next?: Triple;
}

/** What happens to a round with which the camera flies. */
const flights: Record<string, Flight> = {
  'a round flies level': {},
  'a round climbs': { way: [-40, 60, 70] },
  'a round turns down': { turn: [60, -60, 60] },
  'the view is drawn to the right': { hand: (orbit) => orbit.drag(80, 0) },
  'the view is drawn down': { hand: (orbit) => orbit.drag(0, 80) },
  'the wheel is turned': { hand: (orbit) => orbit.zoom(8) },
  'the second view': { hand: (orbit) => orbit.cycle() },
  'a round strikes': { way: [50, -50, 50], blast: 10 },
  'a round strikes, seen from aside': { way: [50, -50, 50], hand: (orbit) => orbit.cycle(), blast: 42 },
  'the next round flies elsewhere': { hand: (orbit) => orbit.cycle(), blast: 10, next: [-80, 30, -40] },
};

function fly(name: string, { way = [0, 0, 100], turn = way, hand, blast, next }: Flight): Row[] {
  const shell = { p: new Vector3(0, 90, 0), v: new Vector3(...way) };
  const orbit = new ShotOrbit();
  const scene: ConstructorParameters<typeof ShellCamera>[0]['scene'] = { followedShell: shell as never };
  const camera = new ShellCamera({ physics: { cameraFraction: () => 1 }, orbit, rounds: [shell], scene });
  const [eye, gaze] = [new Vector3(), new Vector3()];
  const show = (): Vector3 => {
    if (scene.followedShell) shell.p.addScaledVector(shell.v, FRAME);
    camera.film(eye, gaze, { dt: FRAME, lag: LAG });
    return scene.followedShell ? shell.p.clone().addScaledVector(shell.v, -LAG) : shell.p;
  };
  for (let count = 0; count < 60; count++) show();
  hand?.(orbit);
  shell.v.set(...turn);
  if (blast) {
    for (let count = 0; count < 30; count++) show();
    Object.assign(scene, {
      followedShell: undefined,
      impactFollow: { position: shell.p, direction: shell.v, R: blast, time: 9 },
    });
  }
  if (next) {
    for (let count = 0; count < 30; count++) show();
    orbit.beginFlight();
    shell.p.set(0, 90, 0);
    shell.v.set(...next);
    Object.assign(scene, { followedShell: shell, impactFollow: undefined });
  }
  return watch(name, eye, gaze, show);
}

test('the cameras go where they always have, as fast, and look the same way', async () => {
  const rows = [
    ...Object.entries(drives).flatMap(([name, what]) => drive(name, what)),
    ...Object.entries(flights).flatMap(([name, what]) => fly(name, what)),
  ];
  const now = writeTable(COLUMNS, rows);
  await expectKnown('cameras', now, (known) => {
    const [views, others] = [readTable(now), readTable(known)];
    const isAlike = ([view, numbers]: [string, number[]]): boolean =>
      numbers.every((number, at) => {
        const other = others.get(view)?.[at] ?? Number.NaN;
        return Math.abs(number - other) <= SLACK.least[at]! + SLACK.share * Math.abs(other);
      });
    return views.size === others.size && [...views].every(isAlike);
  });
});
