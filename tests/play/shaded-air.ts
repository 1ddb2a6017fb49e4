import {
  type BufferAttribute,
  type Camera,
  CustomBlending,
  type InstancedBufferGeometry,
  type Material,
  type Mesh,
  type Object3D,
  type Vector3,
} from 'three';
import { getOrMake } from '../../src/math/maps';
import { isInPicture } from './drawn-things';
import type { Frame, Value } from './glsl';
import { INK } from './picture';
import { ShaderRun } from './shader-run';

const [COLUMNS, ROWS] = [40, 12];
/** Points that are looked at for a letter, which is twice as high as wide. */
const DOWN = 2;
/** Dark enough for all smoke to be seen before it. */
const SKY = 0.1;

const runs = new WeakMap<Material, ShaderRun>();

const isOfCopy = (attribute: object): boolean => 'data' in attribute || 'meshPerAttribute' in attribute;

/** Whoever names no number draws as many as there are. */
const copiesOf = ({ attributes, instanceCount }: InstancedBufferGeometry): number =>
  Math.min(instanceCount, Object.values(attributes).find(isOfCopy)!.count);

function attributesAt({ attributes }: InstancedBufferGeometry, corner: number, copy: number): Frame {
  return Object.fromEntries(
    Object.entries(attributes).map(([name, attribute]) => {
      const { itemSize } = attribute;
      const row = isOfCopy(attribute) ? copy : corner;
      const numbers = Array.from({ length: itemSize }, (_, part) =>
        (attribute as BufferAttribute).getComponent(row, part),
      );
      return [name, itemSize === 1 ? numbers[0]! : numbers];
    }),
  );
}

function mixed(shares: readonly number[], values: readonly Value[]): Value {
  if (typeof values[0] === 'number') return shares.reduce((sum, share, at) => sum + share * (values[at] as number), 0);
  return (values[0] as Value[]).map((_, part) =>
    mixed(
      shares,
      values.map((value) => (value as Value[])[part]!),
    ),
  );
}

/**
 * Smoke, fire and sparks as their own shaders paint them, in letters: how bright they are before a dark sky, and beside it how
 * much redder than blue.
 */
export function shadedAir(scene: Object3D, camera: Camera): string {
  const height = ROWS * DOWN;
  const colours = Array.from({ length: COLUMNS * height }, (): number[] => [SKY, SKY, SKY]);
  const clouds: Mesh<InstancedBufferGeometry, Material>[] = [];
  scene.traverseVisible((node) => {
    const { geometry } = node as Mesh;
    if (geometry && 'instanceCount' in geometry && isInPicture(node, camera, scene))
      clouds.push(node as Mesh<InstancedBufferGeometry, Material>);
  });
  for (const { geometry, material } of clouds.sort((a, b) => a.renderOrder - b.renderOrder)) {
    const run = getOrMake(runs, material, () => new ShaderRun(material));
    const isWhole = material.blending === CustomBlending || material.premultipliedAlpha;
    for (let copy = 0; copy < copiesOf(geometry); copy++) {
      const corners = [0, 1, 2, 3].map((corner) => run.place(camera, attributesAt(geometry, corner, copy)));
      const [first, right, below] = corners.map(({ place }) => place) as [Vector3, Vector3, Vector3];
      if (first.z > 1) continue;
      // The corners of a square: the others are reached from the first.
      const [ax, ay, bx, by] = [right.x - first.x, right.y - first.y, below.x - first.x, below.y - first.y];
      const area = ax * by - ay * bx;
      for (let point = 0; point < colours.length; point++) {
        const x = (2 * ((point % COLUMNS) + 0.5)) / COLUMNS - 1 - first.x;
        const y = 1 - (2 * (Math.floor(point / COLUMNS) + 0.5)) / height - first.y;
        const [u, v] = [(x * by - y * bx) / area, (y * ax - x * ay) / area];
        if (!(u >= 0 && v >= 0 && u <= 1 && v <= 1)) continue;
        const shares = [(1 - u) * (1 - v), u * (1 - v), (1 - u) * v, u * v];
        const handed = Object.fromEntries(
          Object.keys(corners[0]!.handed).map((name) => [
            name,
            mixed(
              shares,
              corners.map((one) => one.handed[name]!),
            ),
          ]),
        );
        const painted = run.paint(handed);
        if (!painted) continue;
        const opacity = painted[3]!;
        colours[point] = colours[point]!.map(
          (behind, channel) => behind * (1 - opacity) + painted[channel]! * (isWhole ? 1 : opacity),
        );
      }
    }
  }
  const letterFor = (share: number): string => INK[Math.floor(Math.min(0.999, Math.max(0, share)) * INK.length)]!;
  return Array.from({ length: ROWS }, (_, row) => {
    const letters = Array.from({ length: COLUMNS }, (_, column) => {
      const [red, green, blue] = [0, 1, 2].map((channel) => {
        let sum = 0;
        for (let part = 0; part < DOWN; part++) sum += colours[(row * DOWN + part) * COLUMNS + column]![channel]!;
        return sum / DOWN;
      }) as [number, number, number];
      const bright = 0.3 * red + 0.59 * green + 0.11 * blue;
      return Math.abs(bright - SKY) + Math.abs(red - blue) < 0.02
        ? [' ', ' ']
        : [letterFor(bright), letterFor(red - blue + 0.2)];
    });
    return [0, 1]
      .map((side) => letters.map((pair) => pair[side]).join(''))
      .join('   ')
      .trimEnd();
  }).join('\n');
}
