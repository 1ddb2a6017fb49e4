import { type BufferGeometry, Mesh, Object3D } from 'three';
import { colours } from './fittings.ts';
import { type Coat, Sculptor, type Triple } from './sculptor.ts';
import { type Roller, TrackPath } from './track-path.ts';

const LINKS = 22;
const BAND = 0.06;
const SHOE = 0.085;

export interface GearPlan {
  /** Middle of the track, from the tank's middle line. */
  x: number;
  width: number;
  /** Five a side, from the rear to the front. All stand on the ground: on raised ends a tank seems to hover. */
  wheels: readonly Roller[];
  /** How far the shoes reach under the fender at either end of the upper run. */
  hidden: number;
  spokes: number;
}

/** Wheels, track bands and shoes of both sides, under the node names that the game looks for. */
export function addRunningGear(root: Object3D, plan: GearPlan): void {
  // The band lies on the wheels, the shoes on the band: each loop runs a little further out.
  const rollers = [plan.wheels.at(-1)!, plan.wheels[0]!];
  const ground = new TrackPath(grown(rollers, BAND + SHOE / 2));
  const band = new TrackPath(grown(rollers, BAND / 2));
  const covered = ground.length - upperRun(ground) + plan.hidden * 2;
  const pitch = covered / LINKS;
  const shoe = shoeGeometry(plan.width, pitch);
  const belt = bandGeometry(band, plan.width, pitch, ground, plan.hidden);

  for (const [letter, side] of [
    ['L', -1],
    ['R', 1],
  ] as const) {
    const track = node(`Track_${letter}`, [side * plan.x, 0, 0]);
    track.add(part(`Track_${letter}_Band`, belt, [0, 0, 0]));
    root.add(track);
    for (let index = 0; index < LINKS; index++) {
      const { z, y, tilt } = ground.at((index + 0.5) * pitch - plan.hidden);
      const link = part(`Link_${letter}_${index}`, shoe, [side * plan.x, y, z]);
      // The loader keeps no rotation of a mesh, and all shoes share one geometry, so the turn travels beside it.
      link.userData = { tilt: rounded(tilt) };
      root.add(link);
    }
    const wheel = wheelGeometry(side, plan);
    plan.wheels.forEach(({ z, y, radius }, index) => {
      const holder = node(`Wheel_${letter}_${index}`, [side * plan.x, y, z]);
      const mesh = part(`Wheel_${letter}_${index}_Disc`, wheel, [0, 0, 0]);
      mesh.scale.set(1, radius, radius);
      holder.add(mesh);
      root.add(holder);
    });
  }
}

const grown = (rollers: readonly Roller[], by: number): Roller[] =>
  rollers.map((roller) => ({ ...roller, radius: roller.radius + by }));

const upperRun = (path: TrackPath): number => path.stretches.at(-1)?.length ?? 0;

/** Shoes run over the band, so it is plain but for low pads that show when a shoe is missing. */
function bandGeometry(
  path: TrackPath,
  width: number,
  pitch: number,
  ground: TrackPath,
  hidden: number,
): BufferGeometry {
  const band = new Sculptor();
  const cuts: number[] = [];
  let start = 0;
  path.stretches.forEach((stretch, index) => {
    const steps = index % 2 === 0 ? Math.max(1, Math.round(stretch.length / 0.3)) : 1;
    for (let step = 0; step < steps; step++) cuts.push(start + (stretch.length * step) / steps);
    start += stretch.length;
  });
  const edge = (distance: number, x: number, out: number): Triple => {
    const { z, y, tilt } = path.at(distance);
    return [x * width, y - Math.cos(tilt) * out * BAND, z - Math.sin(tilt) * out * BAND];
  };
  cuts.forEach((from, index) => {
    const to = cuts[index + 1] ?? path.length;
    const side = (xa: number, outA: number, xb: number, outB: number, coat: Coat): void => {
      band.sheet(coat, [edge(from, xa, outA), edge(from, xb, outB), edge(to, xb, outB), edge(to, xa, outA)]);
    };
    side(0.42, 0.5, -0.42, 0.5, 'trim');
    side(-0.42, -0.5, 0.42, -0.5, 'trim');
    side(-0.42, 0.5, -0.42, -0.5, 'trim');
    side(0.42, -0.5, 0.42, 0.5, 'trim');
  });
  for (let index = 0; index < LINKS; index++) {
    const { z, y, tilt } = ground.at((index + 0.5) * pitch - hidden);
    const sunk = SHOE / 2;
    band.block('trim', [width * 0.9, 0.04, pitch * 0.55], [0, y + Math.cos(tilt) * sunk, z + Math.sin(tilt) * sunk], {
      bevel: 0,
      turn: [tilt, 0, 0],
    });
  }
  return band.geometry(0);
}

/** A shoe lies flat: its bar bites into the ground, its horn runs between the wheels' tyres. */
function shoeGeometry(width: number, pitch: number): BufferGeometry {
  const shoe = new Sculptor();
  const length = pitch * 0.9;
  shoe.block('trim', [width, SHOE * 0.62, length], [0, SHOE * 0.19, 0], { bevel: 0.014 });
  shoe.profile(
    colours.wornSteel,
    [
      [-0.16 * length, -SHOE * 0.12],
      [0.16 * length, -SHOE * 0.12],
      [0.08 * length, -SHOE / 2],
      [-0.08 * length, -SHOE / 2],
    ],
    -0.46 * width,
    0.46 * width,
    { bevel: 0, face: (normal) => (normal.y > 0.9 ? null : undefined) },
  );
  for (const side of [-1, 1]) {
    shoe.block(colours.darkSteel, [width * 0.07, SHOE * 0.8, length * 0.5], [side * width * 0.5, SHOE * 0.1, 0], {
      bevel: 0,
    });
  }
  return shoe.geometry(0);
}

/** Radius 1; the caller scales it. Tyre, dished rim, spokes and a hub with its cap on the outer side. */
function wheelGeometry(side: 1 | -1, { width, spokes }: GearPlan): BufferGeometry {
  const wheel = new Sculptor();
  const half = width * 0.4;
  wheel.lathe(
    ['shade', 'trim', 'trim', 'trim', 'trim', 'trim', 'paint', 'shade', 'paint', colours.steel],
    [
      [0, -half * 0.9],
      [0.78, -half * 0.9],
      [0.97, -half],
      [1, -half * 0.8],
      [1, half * 0.8],
      [0.96, half],
      [0.8, half],
      [0.74, half * 0.7],
      [0.36, half * 0.62],
      [0.3, half * 1.02],
      [0, half * 1.1],
    ],
    16,
    { turn: [0, 0, -side * Math.PI * 0.5] },
  );
  for (let spoke = 0; spoke < spokes; spoke++) {
    const angle = (spoke / spokes) * Math.PI * 2;
    wheel.block(
      'paint',
      [half * 0.3, 0.46, 0.12],
      [side * half * 0.74, Math.cos(angle) * 0.54, Math.sin(angle) * 0.54],
      { bevel: 0, turn: [angle, 0, 0], face: (normal) => (normal.x * side < -0.9 ? null : undefined) },
    );
  }
  return wheel.geometry(0);
}

export function part(name: string, geometry: BufferGeometry, at: Triple): Mesh {
  const mesh = new Mesh(geometry);
  mesh.name = name;
  mesh.position.set(...at);
  return mesh;
}

export function node(name: string, at: Triple): Object3D {
  const empty = new Object3D();
  empty.name = name;
  empty.position.set(...at);
  return empty;
}

const rounded = (value: number): number => Math.round(value * 1e5) / 1e5;
