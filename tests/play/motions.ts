import { type Object3D, type Quaternion, Vector3 } from 'three';
import { getOrMake } from '../../src/math/maps';
import { expectKnown } from './picture';
import { readTable, writeTable } from './tables';

/** s between two looks, and how many there are. */
const LOOKS = { every: 0.25, count: 32 };
/** What moves or turns less stands still, m/s and °/s. */
const STILL = { speed: 0.05, turning: 3 };
/** What is slower sways to and fro, m/s. */
const GOING = 0.5;
/** So much slower or faster may something be on the way: nobody drives the same way twice. */
const SLACK = 2.5;
/** How much more or less of its way may lead ahead or up. */
const WAY_SLACK = 0.35;

/** Sums over all of one kind. */
interface Motion {
  time: number;
  way: number;
  ahead: number;
  up: number;
  turned: number;
}

interface Moved {
  readonly scene: Object3D;
  /** What belongs to something that has a kind but no name. */
  readonly kinds: ReadonlyMap<Object3D, string>;
  play(seconds: number): Promise<void>;
}

/** How whatever has a name moves against what carries it: its speed, how much of its way leads ahead and up, and its turns. */
async function watch({ scene, kinds, play }: Moved): Promise<Map<string, Motion>> {
  const motions = new Map<string, Motion>();
  const last = new Map<Object3D, { readonly place: Vector3; readonly turn: Quaternion }>();
  const [way, axis] = [new Vector3(), new Vector3()];
  for (let look = 0; look <= LOOKS.count; look++) {
    scene.traverseVisible((node) => {
      const { position, quaternion } = node;
      const name = kinds.get(node) ?? node.name.replace(/\d+/g, '#');
      if (!name || node === scene) return;
      const before = last.get(node);
      last.set(node, { place: position.clone(), turn: quaternion.clone() });
      if (!before) return;
      const motion = getOrMake(motions, name, () => ({ time: 0, way: 0, ahead: 0, up: 0, turned: 0 }));
      way.subVectors(position, before.place);
      motion.time += LOOKS.every;
      motion.way += way.length();
      motion.ahead += way.dot(axis.set(0, 0, 1).applyQuaternion(quaternion));
      motion.up += way.dot(axis.set(0, 1, 0).applyQuaternion(quaternion));
      motion.turned += (180 * before.turn.angleTo(quaternion)) / Math.PI;
    });
    if (look < LOOKS.count) await play(LOOKS.every);
  }
  return motions;
}

function tableOf(motions: ReadonlyMap<string, Motion>): string {
  const rows = [...motions].flatMap(([name, { time, way, ahead, up, turned }]) => {
    const [speed, turning] = [way / time, turned / time];
    if (speed < STILL.speed && turning < STILL.turning) return [];
    const shares = speed < GOING ? [0, 0] : [ahead / way, up / way];
    const values = [speed, ...shares, turning].map((value) => Number(value.toFixed(1)) || 0);
    return [[name, values] as const];
  });
  return writeTable(['m/s', 'ahead', 'up', '°/s'], rows);
}

function areAlike(one: readonly number[], other: readonly number[]): boolean {
  const isAsFast = (at: number, still: number): boolean => {
    const [least = 0, most = 0] = [one[at] ?? 0, other[at] ?? 0].sort((a, b) => a - b);
    return most <= SLACK * least + 2 * still;
  };
  const isSameWay = [1, 2].every((at) => Math.abs((one[at] ?? 0) - (other[at] ?? 0)) <= WAY_SLACK);
  return isAsFast(0, STILL.speed) && isAsFast(3, STILL.turning) && isSameWay;
}

/** Compares how a world's things move with how they have always moved. */
export async function expectMotions(name: string, moved: Moved): Promise<void> {
  const now = tableOf(await watch(moved));
  await expectKnown(name, now, (known) => {
    const [kinds, others] = [readTable(now), readTable(known)];
    const all = new Set([...kinds.keys(), ...others.keys()]);
    return [...all].every((kind) => areAlike(kinds.get(kind) ?? [], others.get(kind) ?? []));
  });
}
